import type {EditorState} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {withLineFeeds} from "../../../packages/core"
import type {FileTarget} from "../../context"
import {codeContextAt, visualModeFacet} from "../../syntax"
import {clipboardHtmlToMarkdown} from "./convert"
import {pasteFiles} from "./files"
import {extractHtmlFragment, parseInert} from "./fragment"
import {prepareClipboardImages, type StoreClipboardImages, withoutTransientImages} from "./images"
import {pasteMarkdownText, pasteSource} from "./insert"
import {captureTextInsertion, type OpenPlace, pasteTargets} from "./insertion-place"
import {pasteCopied, pasteSlice} from "./paste-slice"

/** The lines of formulas without their "$$", which would end the one that they come to. */
const formulaLines = (text: string) =>
  text
    .split("$$")
    .map(part => part.replace(/^\n|\n$/g, ""))
    .filter(Boolean)
    .join("\n")

/** Pastes what has to be fitted into code: several lines in a quote or list, and whole formulas in a formula. */
function pasteCode(view: EditorView, text: string): boolean {
  const code = codeContextAt(view.state)
  const isFormula = code?.math && text.includes("$$")
  if (!code || !(isFormula || (code.prefix && /[\r\n]/.test(text)))) return false
  const source = withLineFeeds(text)
  const insert = (isFormula ? formulaLines(source) : source).replaceAll("\n", `\n${code.prefix}`)
  view.dispatch(view.state.replaceSelection(insert), {userEvent: "input.paste", scrollIntoView: true})
  return true
}

/** Whether the selection begins outside of the code in which it ends. */
function endsInOtherCode(state: EditorState) {
  const {main} = state.selection
  const code = main.empty ? undefined : codeContextAt(state)
  return code !== undefined && (main.from < code.from || main.to > code.to)
}

/** Pastes in place of a selection that reaches from one block into another: what is left of both stays what it is. */
function pasteOverBlocks(view: EditorView, text: string): boolean {
  const slice = {text, openStart: false, openEnd: !text.endsWith("\n")}
  const spec = text ? pasteSlice(view.state, slice) : undefined
  if (spec) view.dispatch(spec, {userEvent: "input.paste", scrollIntoView: true})
  return spec !== undefined
}

/** Pastes HTML as Markdown; false when it holds nothing that plain text doesn't. */
function pasteHtml(view: EditorView, html: string, plain: string): boolean {
  const result = clipboardHtmlToMarkdown(html, plain)
  if (!result.value) return false
  const formatting = result.rich ? result.formatting : undefined
  view.dispatch(pasteMarkdownText(view.state, withLineFeeds(result.value), formatting), {
    userEvent: "input.paste",
    scrollIntoView: true,
  })
  return true
}

/** Pastes plain text into a list or quote; everywhere else it is left to the framework. */
function pastePlain(view: EditorView, text: string): boolean {
  const spec = pasteSource(view.state, withLineFeeds(text))
  if (spec) view.dispatch(spec, {userEvent: "input.paste", scrollIntoView: true})
  return spec !== undefined
}

/** The HTML on a clipboard; another Markdown editor has a type of its own for it. */
const htmlOf = (data: DataTransfer) => data.getData("text/html") || data.getData("text/markhtml")

const holdsText = (html: string) => parseInert(extractHtmlFragment(html)).textContent.trim() !== ""

function pasteWithImages(
  editor: FileTarget,
  storeImages: StoreClipboardImages,
  data: DataTransfer,
  openPlace?: OpenPlace,
) {
  const place = captureTextInsertion(editor, openPlace)
  const plain = data.getData("text/plain")
  const files = [...data.files].filter(({type}) => type.startsWith("image/"))
  void editor.runHostTask(async () => {
    try {
      const html = await storeImages(editor.options.onInsertImage!, place.isValid, files)
      const result = html === undefined ? undefined : clipboardHtmlToMarkdown(html, plain)
      if (result?.value) await place.insert(result.value, result.rich ? result.formatting : undefined)
    } finally {
      place.release()
    }
  })
}

/** Pastes what the application has to store first: files, and pictures that HTML holds as data. */
export function pasteStored(editor: FileTarget, data: DataTransfer, place?: OpenPlace): boolean {
  const html = htmlOf(data)
  // A spreadsheet's cells come with a picture of them: the text is what was copied.
  if (data.files.length && !holdsText(html) && pasteFiles(editor, data, place)) return true
  const storeImages = editor.options.onInsertImage && prepareClipboardImages(extractHtmlFragment(html))
  if (!storeImages) return false
  pasteWithImages(editor, storeImages, data, place)
  return true
}

function handlePaste(editor: FileTarget, {clipboardData}: ClipboardEvent, view: EditorView): boolean {
  const wantsPlainText = editor.plainTextPastePending
  editor.plainTextPastePending = false
  if (!clipboardData || view.state.readOnly) return false
  const plain = clipboardData.getData("text/plain")
  // In the source text stands as it is, but a screenshot has none.
  if (!view.state.facet(visualModeFacet))
    return !plain && !codeContextAt(view.state) && pasteFiles(editor, clipboardData)
  const markdown = wantsPlainText ? "" : withLineFeeds(clipboardData.getData("text/markdown"))
  const copied = plain ? pasteCopied(view.state, withLineFeeds(plain), markdown) : undefined
  if (copied) {
    view.dispatch(copied, {userEvent: "input.paste", scrollIntoView: true})
    return true
  }
  if (endsInOtherCode(view.state)) return pasteOverBlocks(view, withLineFeeds(plain))
  if (codeContextAt(view.state)) return pasteCode(view, plain)
  if (wantsPlainText) return false
  if (pasteStored(editor, clipboardData)) return true
  const html = htmlOf(clipboardData)
  if (!html) return pastePlain(view, plain)
  return pasteHtml(view, editor.options.onInsertImage ? html : withoutTransientImages(html), plain)
}

/** Turns pasted rich text into Markdown that fits its place. */
export const pasteExtension = (editor: FileTarget) => [
  pasteTargets,
  EditorView.domEventHandlers({paste: (event, view) => handlePaste(editor, event, view)}),
]
