import {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {codeContextAt, visualModeFacet} from "../../syntax"
import {clipboardHtmlToMarkdown} from "./convert"
import {extractHtmlFragment} from "./fragment"
import {prepareClipboardImages, type StoreClipboardImages, withoutTransientImages} from "./images"
import {pasteMarkdownText, pasteSource} from "./insert"
import {pasteTargets} from "./paste-target"

export type PasteContext = Pick<EditorContext, "plainTextPastePending" | "options">

const withLineFeeds = (text: string) => text.replace(/\r\n?/g, "\n")

/** Pastes several lines into code that stands in a quote or list. */
function pasteCode(view: EditorView, text: string): boolean {
  const code = codeContextAt(view.state)
  if (!code?.prefix || !/[\r\n]/.test(text)) return false
  const insert = withLineFeeds(text).replaceAll("\n", `\n${code.prefix}`)
  view.dispatch(view.state.replaceSelection(insert), {userEvent: "input.paste", scrollIntoView: true})
  return true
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

/** Pastes items of a list into a list; all other plain text is left to the framework. */
function pasteItems(view: EditorView, text: string): boolean {
  const spec = pasteSource(view.state, withLineFeeds(text))
  if (spec) view.dispatch(spec, {userEvent: "input.paste", scrollIntoView: true})
  return spec !== undefined
}

async function pasteWithImages(
  editor: PasteContext,
  view: EditorView,
  storeImages: StoreClipboardImages,
  plain: string,
  files: readonly File[],
) {
  const target = view.plugin(pasteTargets)?.capture()
  const store = editor.options.onInsertImage
  if (!target || !store) return
  try {
    const html = await storeImages(store, target.isValid, files)
    if (html === undefined || !target.isValid()) return
    target.select()
    pasteHtml(view, html, plain)
  } catch (error) {
    view.dom.dispatchEvent(new CustomEvent("qz-editor-error", {bubbles: true, detail: error}))
  } finally {
    target.release()
  }
}

function handlePaste(editor: PasteContext, {clipboardData}: ClipboardEvent, view: EditorView): boolean {
  const wantsPlainText = editor.plainTextPastePending
  editor.plainTextPastePending = false
  if (!clipboardData || view.state.readOnly || !view.state.facet(visualModeFacet)) return false
  const plain = clipboardData.getData("text/plain")
  if (codeContextAt(view.state)) return pasteCode(view, plain)
  if (wantsPlainText) return false
  const html = clipboardData.getData("text/html") || clipboardData.getData("text/markhtml")
  if (!html) return pasteItems(view, plain)
  const storeImages = prepareClipboardImages(extractHtmlFragment(html))
  if (!storeImages) return pasteHtml(view, html, plain)
  if (!editor.options.onInsertImage) return pasteHtml(view, withoutTransientImages(html), plain)
  const files = [...clipboardData.files].filter(({type}) => type.startsWith("image/"))
  void pasteWithImages(editor, view, storeImages, plain, files)
  return true
}

/** Turns pasted rich text into Markdown that fits its place. */
export const pasteExtension = (editor: PasteContext) => [
  pasteTargets,
  EditorView.domEventHandlers({paste: (event, view) => handlePaste(editor, event, view)}),
]
