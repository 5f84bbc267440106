import {failure} from "../../../packages/core"
// Pictures that pasted HTML holds as data: they are stored first, since they would fill the text.
import {inertHtml, parseInert} from "./fragment"

/** A source that means nothing outside the page or the moment. */
const TRANSIENT_IMAGE_SOURCE = /^(?:data:image\/|blob:)/i

export function requirePersistentImageSource(source: string): string {
  if (!source.trim() || /^(?:data:|blob:)/i.test(source.trim()))
    throw new Error("Image storage did not return a persistent reference")
  return source
}

function clipboardImageFile(blob: Blob): File {
  const subtype = blob.type.split("/")[1]?.split(/[+;]/)[0] || "png"
  return new File([blob], `clipboard-image.${subtype}`, {type: blob.type})
}

async function readImage(source: string): Promise<File> {
  const response = await fetch(source)
  const blob = response.ok ? await response.blob() : undefined
  if (!blob?.type.startsWith("image/")) throw failure("noImageInClipboard")
  return clipboardImageFile(blob)
}

/** Raw HTML inside a text, as another Markdown editor writes it: the element's text is the HTML. */
interface RawHtml {
  element: Element
  content: DocumentFragment
}

const transientImages = (content: ParentNode) =>
  [...content.querySelectorAll("img")].filter(image =>
    TRANSIENT_IMAGE_SOURCE.test(image.getAttribute("src")?.trim() ?? ""),
  )

type StoreImage = (file: File) => Promise<{src: string}>

/**
 * Stores the pictures and answers the HTML that refers to them; nothing once the paste isn't wanted any more.
 * @param files pictures of the same clipboard, taken in turn for those that can't be read
 */
export type StoreClipboardImages = (
  store: StoreImage,
  isValid: () => boolean,
  files: readonly File[],
) => Promise<string | undefined>

/** Nothing for HTML without pictures that have to be stored. */
export function prepareClipboardImages(html: string): StoreClipboardImages | undefined {
  if (!/<img\b|md-raw-inline/i.test(html)) return
  const content = parseInert(html)
  const raw: RawHtml[] = [...content.querySelectorAll(".md-before.md-raw-inline")]
    .map(element => ({element, content: parseInert(element.textContent ?? "")}))
    .filter(({content}) => content.querySelector("img"))
  const images = [content, ...raw.map(({content}) => content)].flatMap(transientImages)
  if (!images.length) return

  return async (store, isValid, files) => {
    const stored = new Map<string, string>()
    const spare = [...files]
    const read = async (source: string) => {
      try {
        return await readImage(source)
      } catch (error) {
        const file = isValid() ? spare.shift() : undefined
        if (!file) throw error
        return file
      }
    }
    for (const image of images) {
      if (!isValid()) return
      const source = image.getAttribute("src")!.trim()
      let reference = stored.get(source)
      if (reference === undefined) {
        const file = await read(source)
        if (!isValid()) return
        reference = requirePersistentImageSource((await store(file)).src)
        stored.set(source, reference)
      }
      image.setAttribute("src", reference)
      image.removeAttribute("srcset")
    }
    for (const {element, content} of raw) element.textContent = inertHtml(content)
    return inertHtml(content)
  }
}

/** The same HTML without the pictures that could only be kept as data. */
export function withoutTransientImages(html: string): string {
  const content = parseInert(html)
  for (const image of transientImages(content)) image.remove()
  return inertHtml(content)
}
