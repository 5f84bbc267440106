import {decodeAddress, isLocalReference} from "../../packages/core"
import type {LinkSource} from "../context"
import {heldSource} from "../markdown/other-machines"
import type {Reference} from "../options"
import {followReferences} from "./follow"
import {forgetImageSize, keepImageAspect} from "./image-size"

function forgetFault({dataset}: HTMLImageElement) {
  delete dataset.referenceStatus
  delete dataset.referenceName
}

/**
 * Shows a picture in an image element, and follows its file. While there is no such file, the image has the status
 * "unresolved", by which it is marked.
 */
function bindLocalImage(
  editor: LinkSource,
  image: HTMLImageElement,
  reference: Reference,
  onChange = () => {},
): () => void {
  keepImageAspect(editor, image, reference.target)
  image.addEventListener("load", onChange)
  const stop = followReferences(editor, async (load, signal) => {
    const file = await load(reference, true).catch(error => {
      if (!signal.aborted) console.error("Could not load local image", reference.target, error)
    })
    if (signal.aborted) return
    if (file?.kind === "image" && file.url) {
      forgetFault(image)
      if (image.getAttribute("src") !== file.url) image.src = file.url
    } else {
      image.dataset.referenceStatus = file?.status ?? "unresolved"
      image.dataset.referenceName = decodeAddress(reference.target)
      // Only a picture that has failed shows a text in its place.
      image.setAttribute("src", "")
      onChange()
    }
  })
  return () => {
    stop()
    image.removeEventListener("load", onChange)
  }
}

interface RenderedText {
  /** The address of the file that the text comes from, if that isn't the edited document. */
  sourceHref?: string
  /** Called when a picture has come or gone. */
  onChange?(): void
}

/** Rendered text that loads nothing yet: images begin to load as soon as they are in a page. */
export const readRendered = (html: string): DocumentFragment =>
  Object.assign(document.createElement("template"), {innerHTML: html}).content

/** The other sizes and looks of a local picture are kept here, so that the picture itself shows. */
const heldSet = "data-qz-source-set"

function moveAttribute(element: Element, from: string, to: string) {
  element.setAttribute(to, element.getAttribute(from)!)
  element.removeAttribute(from)
}

/**
 * Shows the local pictures in rendered text, for which the page would look beside itself. Answers the function that ends
 * it.
 */
export function showPictures(
  editor: LinkSource,
  content: DocumentFragment,
  {sourceHref, onChange}: RenderedText = {},
): () => void {
  const stops: (() => void)[] = []
  for (const element of content.querySelectorAll("[srcset]"))
    if (isLocalReference(element.getAttribute("srcset")!)) moveAttribute(element, "srcset", heldSet)
  for (const image of content.querySelectorAll<HTMLImageElement>(`img[src], img[${heldSource}]`)) {
    const target = image.getAttribute("src") ?? image.getAttribute(heldSource)!
    if (!isLocalReference(target)) continue
    image.setAttribute(heldSource, target)
    image.removeAttribute("src")
    stops.push(bindLocalImage(editor, image, {target, syntax: "markdown", sourceHref}, onChange))
  }
  return () => {
    for (const stop of stops) stop()
  }
}

/** Fills an element with rendered text and its pictures. Answers the function that ends it. */
export function showRenderedText(editor: LinkSource, element: Element, html: string): () => void {
  const content = readRendered(html)
  const stop = showPictures(editor, content)
  element.replaceChildren(content)
  return stop
}

/** Gives images the addresses back that the document has for them, before rendered text becomes Markdown or HTML. */
export function restoreLocalImages(container: ParentNode) {
  for (const element of container.querySelectorAll(`[${heldSet}]`)) moveAttribute(element, heldSet, "srcset")
  for (const image of container.querySelectorAll<HTMLImageElement>(`img[${heldSource}]`)) {
    moveAttribute(image, heldSource, "src")
    forgetFault(image)
    forgetImageSize(image)
  }
}
