import {EditorView} from "@codemirror/view"
import {withLineFeeds} from "../../../packages/core"
import type {FileTarget} from "../../context"
import {codeContextAt, visualModeFacet} from "../../syntax"
import {isMadeOfMarkdown} from "../../visual"
import {parseAtCaret} from "../keys/parsed-text"
import {clipboardHtmlToMarkdown} from "./convert"
import {copiedHere} from "./copy"
import {pasteFiles} from "./files"
import {extractHtmlFragment, parseInert} from "./fragment"
import {prepareClipboardImages, type StoreClipboardImages, withoutTransientImages} from "./images"
import {captureTextInsertion, type OpenPlace, pasteTargets} from "./insertion-place"
import {type Clip, pasteClip} from "./pasting/clip"
import {isInSource} from "./pasting/code"
import {readSlice, sliceOf, sliceOfPage} from "./slice"

/**
 * The HTML on a clipboard that says more than its plain text; another Markdown editor has a type of its own for it. What
 * was made of a note's block says less.
 */
export function richHtmlOf(data: DataTransfer): string {
  const html = data.getData("text/html") || data.getData("text/markhtml")
  return isMadeOfMarkdown(html) ? "" : html
}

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
      const result = html === undefined ? undefined : clipboardHtmlToMarkdown(editor.view.state, html, plain)
      if (result?.value) await place.insert(result.value)
    } finally {
      place.release()
    }
  })
}

/** Pastes what the application has to store first: files, and pictures that HTML holds as data. */
export function pasteStored(editor: FileTarget, data: DataTransfer, place?: OpenPlace): boolean {
  const html = richHtmlOf(data)
  // A spreadsheet's cells come with a picture of them: the text is what was copied.
  if (data.files.length && !holdsText(html) && pasteFiles(editor, data, place)) return true
  const storeImages = editor.options.onInsertImage && prepareClipboardImages(extractHtmlFragment(html))
  if (!storeImages) return false
  pasteWithImages(editor, storeImages, data, place)
  return true
}

function readClip({options, view}: FileTarget, data: DataTransfer, asPlainText: boolean): Clip {
  const plain = withLineFeeds(data.getData("text/plain"))
  const html = richHtmlOf(data)
  // Notes are never copied as HTML.
  const copied = plain && !html ? copiedHere(plain) : undefined
  const own = asPlainText ? undefined : (copied?.slice ?? readSlice(data))
  if (own) return {plain, slice: own, isRich: true, copied}
  if (!html || asPlainText) return {plain, slice: sliceOf(plain), isRich: false, copied}
  const kept = options.onInsertImage ? html : withoutTransientImages(html)
  const {value, rich} = clipboardHtmlToMarkdown(view.state, kept, plain)
  return {plain, slice: (rich ? sliceOfPage : sliceOf)(withLineFeeds(value)), isRich: rich}
}

function handlePaste(editor: FileTarget, {clipboardData}: ClipboardEvent, view: EditorView): boolean {
  const asPlainText = editor.plainTextPastePending
  editor.plainTextPastePending = false
  if (!clipboardData || view.state.readOnly) return false
  parseAtCaret(view)
  const {state} = view
  // In the source text stands as it is, but a screenshot has none.
  if (!state.facet(visualModeFacet))
    return !clipboardData.getData("text/plain") && !codeContextAt(state) && pasteFiles(editor, clipboardData)
  const isText = asPlainText || clipboardData.types.includes("text/markdown") || isInSource(state)
  if (!isText && pasteStored(editor, clipboardData)) return true
  // The framework gives each caret a line.
  if (state.selection.ranges.length > 1) return false
  const clip = readClip(editor, clipboardData, asPlainText)
  if (!clip.slice.text) return false
  view.dispatch(pasteClip(state, clip), {userEvent: "input.paste", scrollIntoView: true})
  return true
}

/** Turns pasted rich text into Markdown that fits its place. */
export const pasteExtension = (editor: FileTarget) => [
  pasteTargets,
  EditorView.domEventHandlers({paste: (event, view) => handlePaste(editor, event, view)}),
]
