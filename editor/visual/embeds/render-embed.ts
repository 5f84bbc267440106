// Draws another file, or a part of it, into an element.
import {decodeAddress, hasEnding, imageTypeForPath, splitAddress} from "../../../packages/core"
import type {EditorContext, EditorWith} from "../../context"
import {parseWikiDocument, resolveWikiAnchor} from "../../markdown"
import {appendPiece} from "../../markdown/html-pieces"
import type {Reference, ReferenceFile} from "../../options"
import {Pace} from "../../pace"
import {showAsOnPage} from "../../preview/as-on-page"
import {
  keepLinksMarked,
  type LoadReference,
  normalizeReferencePath,
  readReferenceAttributes,
  readRendered,
  routeReferenceOpen,
  setReferenceAttributes,
  showPictures,
} from "../../references"
import {editorTexts, failureText} from "../../texts"
import {showPdf} from "./show-pdf"

export interface Embed extends Reference {
  width?: number
  height?: number
}

/** What all files share that are drawn into each other. */
interface EmbedContext {
  editor: EditorContext
  load: LoadReference
  /** Ends what the drawing has started. */
  signal: AbortSignal
  /** Called when the content may have another height. */
  onRendered(): void
}

/** Notes that embed each other would have no end. */
const deepestNesting = 8

/** The part of a note that a reference means: a heading with its section, a block, or all of it. */
function partOf({content = ""}: ReferenceFile, {target, syntax}: Reference): string {
  const {fragment} = splitAddress(target)
  if (!fragment) return content
  const {status, from, to} = resolveWikiAnchor(parseWikiDocument(content), fragment, syntax === "markdown")
  return status === "resolved" ? content.slice(from, to) : content
}

function showText(element: HTMLElement, text: string) {
  const message = document.createElement("p")
  message.className = "qz-embed-message"
  message.textContent = text
  element.replaceChildren(message)
}

function showImage(context: EmbedContext, element: HTMLElement, file: ReferenceFile, {width, height}: Embed) {
  const image = document.createElement("img")
  image.alt = file.title
  if (width) image.width = width
  if (height) image.height = height
  image.addEventListener("load", context.onRendered)
  image.src = file.url!
  element.replaceChildren(image)
}

/** Links in a note lead from its own folder, and open with a plain click: there is no caret to put. */
function prepareLinks(element: ParentNode, sourceHref: string | undefined) {
  for (const link of element.querySelectorAll("a[href]")) {
    const reference = readReferenceAttributes(link)
    if (reference) setReferenceAttributes(link, {...reference, sourceHref})
  }
}

async function showNote(
  context: EmbedContext,
  element: HTMLElement,
  file: ReferenceFile,
  embed: Embed,
  ancestors: readonly string[],
) {
  const {editor, signal, onRendered} = context
  const path = normalizeReferencePath(file.href ?? embed.target)
  if (ancestors.includes(path) || ancestors.length >= deepestNesting) {
    element.dataset.wikiCycle = "true"
    return showText(element, editorTexts(editor.preferences.locale).embeds.cycle)
  }
  const sourceHref = file.href === undefined ? undefined : splitAddress(file.href).path
  const pace = new Pace()
  for (const html of editor.parser.htmlPieces(partOf(file, embed))) {
    if (pace.isSpent) await pace.rest()
    if (signal.aborted) return
    if (!html) continue
    const piece = readRendered(html)
    signal.addEventListener("abort", showPictures(editor, piece, {sourceHref, onChange: onRendered}))
    prepareLinks(piece, sourceHref)
    showAsOnPage(piece, editor.preferences)
    appendPiece(element, piece)
    // Lays out this piece alone: all of a long note at once would take a second.
    element.getBoundingClientRect()
  }
  keepLinksMarked(editor, element, signal)
  const nested = Array.from(element.querySelectorAll<HTMLElement>(".qz-wiki-embedded-link"), link => {
    const {wikiPath: target = "", wikiWidth, wikiHeight} = link.dataset
    const container = document.createElement("div")
    container.className = "qz-wiki-nested-embed"
    link.replaceWith(container)
    const inner: Embed = {
      target,
      syntax: "wiki" as const,
      sourceHref,
      width: Number(wikiWidth) || undefined,
      height: Number(wikiHeight) || undefined,
    }
    return renderEmbed(context, container, inner, [...ancestors, path])
  })
  await Promise.all(nested)
}

/** The plugin that shows files of a kind, given the address of one. */
export const pluginFor = ({documentPlugins}: EditorWith<"documentPlugins">, href: string) =>
  documentPlugins.find(({supportedExtensions}) => hasEnding(splitAddress(href).path, supportedExtensions))

function showPluginFile({editor, signal}: EmbedContext, element: HTMLElement, href: string) {
  const src = decodeAddress(splitAddress(href).path)
  const unmount = pluginFor(editor, href)!.mount(element, {src}, true)
  signal.addEventListener("abort", unmount)
}

/** Fills an element with what an embed refers to, or with the reason why it can't be shown. */
export async function renderEmbed(
  context: EmbedContext,
  element: HTMLElement,
  embed: Embed,
  ancestors: readonly string[] = [],
): Promise<void> {
  const {editor, load, signal, onRendered} = context
  const texts = editorTexts(editor.preferences.locale).embeds
  const isImage = imageTypeForPath(splitAddress(embed.target).path) !== undefined
  if (!isImage && !editor.referenceOptions.onReadReference) return showText(element, texts.unavailable)
  try {
    const file = await load(embed, isImage)
    if (signal.aborted) return
    if (!file) showText(element, texts.missing)
    else if (file.status === "ambiguous") showText(element, texts.ambiguous)
    else if (file.anchorStatus === "conflict") showText(element, texts.duplicateBlock)
    else if (file.anchorStatus === "unresolved") showText(element, texts.missingPart)
    else if (file.href && pluginFor(editor, file.href)) showPluginFile(context, element, file.href)
    else if (file.kind === "image" && file.url) showImage(context, element, file, embed)
    else if (file.kind === "pdf" && file.url) await showPdf(element, file, signal)
    else if (file.kind === "markdown") await showNote(context, element, file, embed, ancestors)
    else if (file.kind === "text") {
      const text = document.createElement("pre")
      text.textContent = file.content ?? ""
      element.replaceChildren(text)
    } else showText(element, file.title)
  } catch (error) {
    if (signal.aborted) return
    showText(element, texts.failed.replace("{reason}", failureText(error, editor.preferences.locale)))
  }
  onRendered()
}

/** Opens the links of embedded notes. */
export function openLinksIn(
  editor: EditorWith<"navigateToHeading" | "referenceOptions">,
  element: HTMLElement,
  signal: AbortSignal,
) {
  const follow = (event: MouseEvent) => {
    const link = (event.target as Element).closest("a")
    const reference = link && readReferenceAttributes(link)
    if (!reference) return
    event.preventDefault()
    event.stopPropagation()
    routeReferenceOpen(editor, reference)
  }
  element.addEventListener("click", follow, {signal})
}
