// What the visual mode puts on the clipboard: always Markdown source.
import {syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {isMathLanguage} from "../../markdown"
import {
  closingFence,
  codeBodyDocument,
  codeContextAt,
  isMathBlock,
  isRawBlock,
  nodeAt,
  outward,
  readItemLine,
} from "../../syntax"
import {listItemAt} from "../lists/items"

/** The text of a range with "$$" for the fences of formulas that are written as code, as other programs expect. */
export function mathFencesToDollars(state: EditorState, from: number, to: number): string {
  let text = ""
  let position = from
  const replace = (start: number, end: number) => {
    text += `${state.sliceDoc(position, start)}$$`
    position = end
  }
  syntaxTree(state).iterate({
    from,
    to,
    enter({node}) {
      if (node.name !== "FencedCode") return
      const info = node.getChild("CodeInfo")
      const closing = closingFence(node)
      const language = info ? state.sliceDoc(info.from, info.to).split(/\s/)[0]! : ""
      if (
        closing &&
        node.from >= from &&
        node.to <= to &&
        !isMathBlock(state, node) &&
        isMathLanguage(language)
      ) {
        replace(node.from, state.doc.lineAt(node.from).to)
        replace(closing.from, closing.to)
      }
      return false
    },
  })
  return text + state.sliceDoc(position, to)
}

/**
 * Where the source of a selection begins that starts in an item's hidden marker and reaches at least the line's
 * end: it takes the marker along.
 */
function itemSelectionStart(state: EditorState): number | undefined {
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(main.from)
  const item = readItemLine(line.text)
  if (ranges.length > 1 || main.empty || !item || main.to < line.to) return
  const contentStart = line.from + item.contentStart
  if (main.from > contentStart || !listItemAt(state, contentStart)) return
  const isRaw = [...outward(nodeAt(state, contentStart, 1))].some(isRawBlock)
  return isRaw ? undefined : line.from
}

/** The selected code without what its quote or list puts before each line; nothing for other selections. */
function selectedCode(state: EditorState): string | undefined {
  const {from, to, empty} = state.selection.main
  const code = codeContextAt(state)
  if (empty || !code?.prefix || from < code.bodyFrom || to > code.to) return
  const body = codeBodyDocument(state, code)
  return body.doc.sliceString(body.local(from), body.local(to))
}

/** The text to copy for the selection, where it isn't simply the selected source. */
export function copyMarkdownSource(state: EditorState): string | undefined {
  const {main, ranges} = state.selection
  if (main.empty || ranges.length > 1) return
  const itemStart = itemSelectionStart(state)
  if (itemStart !== undefined) return mathFencesToDollars(state, itemStart, main.to)
  const code = selectedCode(state)
  if (code !== undefined) return code
  const source = mathFencesToDollars(state, main.from, main.to)
  return source === state.sliceDoc(main.from, main.to) ? undefined : source
}

/** Elements that have a clipboard of their own. */
const ownClipboard = "input, textarea, select, .qz-cell-input, [data-qz-editor-ui]"

/** Handles copy and cut in the visual mode; what it doesn't take, the framework copies as it stands. */
export function writeMarkdownClipboard(event: ClipboardEvent, view: EditorView, cut = false): boolean {
  const {state} = view
  const {clipboardData, target} = event
  if (!clipboardData || (target instanceof Element && target.closest(ownClipboard))) return false
  const source = cut ? undefined : copyMarkdownSource(state)
  const text = source ?? selectedCode(state)
  if (text === undefined) return false
  event.preventDefault()
  clipboardData.setData("text/plain", text)
  if (source !== undefined) clipboardData.setData("text/markdown", text)
  if (cut && !state.readOnly)
    view.dispatch(state.replaceSelection(""), {userEvent: "delete.cut", scrollIntoView: true})
  return true
}
