// What gets on the clipboard, and how it is pasted, by the application's own functions on a bare state.
import type {EditorState} from "@codemirror/state"
import MarkdownIt from "markdown-it"
import {clipboardHtmlToMarkdown} from "../../editor/commands/clipboard/convert"
import {copySelection, cutCopied} from "../../editor/commands/clipboard/copy"
import {type Clip, pasteClip} from "../../editor/commands/clipboard/pasting/clip"
import {sliceOf, sliceOfPage} from "../../editor/commands/clipboard/slice"
import {apply, open} from "../writing/edits"

export function copy(state: EditorState): Clip {
  const copied = copySelection(state)
  return {...copied, isRich: true, copied}
}

/** Cuts what was copied just now. */
export const cut = (state: EditorState) => apply(state, cutCopied(state))

export const paste = (state: EditorState, clip: Clip): EditorState =>
  apply(state, {...pasteClip(state, clip), userEvent: "input.paste"})

/** The same text by way of a program that knows no Markdown. */
export const asPlainText = ({plain}: Clip): Clip => ({plain, slice: sliceOf(plain), isRich: false})

/** A command's output or a line of code: it ends with a line break. */
export const asLines = (clip: Clip): Clip => asPlainText({...clip, plain: `${clip.plain}\n`})

const renderer = new MarkdownIt({html: true})

/** What a browser copies of a page that shows this Markdown. */
export function asWebPage({slice}: Clip): Clip {
  const text = slice.text.replace(/==(.+?)==/g, "<mark>$1</mark>")
  const isInline = !text.includes("\n") && /^<p>.*<\/p>\n$/.test(renderer.render(text))
  const html = isInline
    ? `<span>${renderer.renderInline(text)}</span>`
    : renderer
        .render(text)
        .replaceAll("<li>[ ]", "<li><input type=checkbox>")
        .replaceAll("<li>[x]", "<li><input type=checkbox checked>")
  const template = document.createElement("template")
  template.innerHTML = html
  for (const block of template.content.querySelectorAll("p, li, h1, h2, h3, pre, tr, blockquote, hr"))
    block.append("\n")
  const plain = template.content.textContent!.replace(/\n{2,}/g, "\n\n").trim()
  const {value, rich} = clipboardHtmlToMarkdown(open(""), `<meta charset='utf-8'>${html}`, plain)
  return {plain, slice: (rich ? sliceOfPage : sliceOf)(value), isRich: rich}
}
