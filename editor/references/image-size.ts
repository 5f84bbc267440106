import type {EditorWith} from "../context"
import {documentDirectory} from "./cache"

interface Size {
  width: number
  height: number
}

const capacity = 256
const sizesByEditor = new WeakMap<object, Map<string, Size>>()
/** On images, and on copies of them, whose size attributes are ours: others have been given a size by the document. */
const ownSize = "data-qz-own-size"

function apply(image: HTMLImageElement, {width, height}: Size) {
  if (!image.hasAttribute(ownSize) && (image.hasAttribute("width") || image.hasAttribute("height"))) return
  image.setAttribute(ownSize, "")
  image.width = width
  image.height = height
}

/**
 * Gives an image the size that it had when it was last seen, so that nothing moves while it loads again. Once it has
 * loaded, it gets its own.
 */
export function keepImageAspect(
  editor: EditorWith<"options" | "view">,
  image: HTMLImageElement,
  source: string,
) {
  const sizes = sizesByEditor.get(editor) ?? new Map<string, Size>()
  sizesByEditor.set(editor, sizes)
  const key = `${documentDirectory(editor)}\0${source}`
  const known = sizes.get(key)
  if (known) apply(image, known)
  image.addEventListener("load", () => {
    const {naturalWidth: width, naturalHeight: height} = image
    if (!width || !height) return
    sizes.delete(key)
    sizes.set(key, {width, height})
    if (sizes.size > capacity) sizes.delete(sizes.keys().next().value!)
    apply(image, {width, height})
  })
}

/** Takes back what `keepImageAspect` has written into an image. */
export function forgetImageSize(image: HTMLImageElement) {
  if (!image.hasAttribute(ownSize)) return
  for (const name of [ownSize, "width", "height"]) image.removeAttribute(name)
}
