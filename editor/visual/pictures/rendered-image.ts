import {editorTexts} from "../../texts"
import {effectiveBackground, serializeStyledSvg} from "./styled-svg"

const svgAddress = (svg: SVGSVGElement) =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(serializeStyledSvg(svg))}`

/** The address of the picture that an element shows, if it shows one: a drawing or an image. */
export function renderedImageSource(element: Element): string | undefined {
  const svg = element.querySelector("svg")
  if (svg) return svgAddress(svg)
  const image = element.querySelector("img")
  return image?.naturalWidth ? image.currentSrc : undefined
}

async function draw(source: string, background: string): Promise<Blob> {
  const image = new Image()
  image.crossOrigin = "anonymous"
  image.src = source
  await image.decode()
  const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
  const context = canvas.getContext("2d")!
  if (background) {
    context.fillStyle = background
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(image, 0, 0)
  return canvas.convertToBlob({type: "image/png"})
}

/** Puts the picture that an element shows on the clipboard. Throws what the user is to read. */
export async function copyRenderedImage(element: Element, locale?: string) {
  const texts = editorTexts(locale).pictures
  const source = renderedImageSource(element)
  if (!source) throw new Error(texts.nothingToCopy)
  // The clipboard waits for the picture: later the click would no longer allow to write.
  const picture = draw(source, effectiveBackground(element)).catch(() => {
    throw new Error(texts.unreadable)
  })
  await navigator.clipboard.write([new ClipboardItem({"image/png": picture})])
}
