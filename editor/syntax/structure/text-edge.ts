// Where the text of a line begins and ends for a reader, whatever marks of formats and links stand there.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {readHtmlTag} from "../../markdown/html-tags"
import {isFootnoteMark, nodeAt, type TextRange} from "../nodes"
import {lineTextStart} from "./content-start"

const inlineMark = /^(?:Emphasis|Strikethrough|Highlight|Subscript|Superscript|Code|Link)Mark$/

const tagOf = (state: EditorState, node: SyntaxNode) =>
  node.name === "HTMLTag" ? readHtmlTag(state.sliceDoc(node.from, node.to), 0) : undefined

/** The HTML element that a tag ends (direction 1) or begins (-1). */
function elementOf(state: EditorState, node: SyntaxNode, direction: -1 | 1): TextRange | undefined {
  const tag = tagOf(state, node)
  if (!tag || tag.selfClosing || tag.closing !== direction > 0) return
  const next = (node: SyntaxNode) => (direction > 0 ? node.prevSibling : node.nextSibling)
  let depth = 0
  for (let other = next(node); other; other = next(other)) {
    const found = tagOf(state, other)
    if (found?.name !== tag.name || found.selfClosing) continue
    if (found.closing === tag.closing) depth++
    else if (!depth--) return {from: Math.min(node.from, other.from), to: Math.max(node.to, other.to)}
  }
}

/** Whether marks hide away from the caret: those around text do, but for brackets without an address, which are text. */
function hidesMarks(state: EditorState, node: SyntaxNode): boolean {
  if (node.name === "FencedCode") return false
  if (node.name !== "Link") return node.firstChild!.to < node.lastChild!.from
  const [opening, closing] = node.getChildren("LinkMark")
  return opening!.to < (closing?.from ?? 0) && (isFootnoteMark(state, node) || node.getChild("URL") !== null)
}

/** The innermost format, link or the like whose text ends (direction 1) or begins (-1) at a position. */
function formatAt(state: EditorState, position: number, direction: -1 | 1): TextRange | undefined {
  const node = nodeAt(state, position, direction)
  const {name, from, to, parent} = node
  if (name === "Escape") return direction < 0 && to > position ? node : undefined
  // The signs before a footnote's label hide with its bracket.
  if (direction < 0 && position === from + 2 && isFootnoteMark(state, node)) return node
  if ((direction > 0 ? from : to) !== position) return
  if (name === "HTMLTag") return elementOf(state, node, direction)
  const isEdge =
    parent && inlineMark.test(name) && (direction > 0 ? from > parent.from : from === parent.from)
  return isEdge && hidesMarks(state, parent) ? parent : undefined
}

/** The outermost format, link or the like whose text ends (direction 1) or begins (-1) at a position. */
export function outermostFormatAt(
  state: EditorState,
  position: number,
  direction: -1 | 1,
): TextRange | undefined {
  let outermost: TextRange | undefined
  for (
    let format = formatAt(state, position, direction);
    format;
    format = formatAt(state, direction > 0 ? format.to : format.from, direction)
  )
    outermost = format
  return outermost
}

/** Where a line's text ends for a reader: the mark of a line break behind it doesn't show. */
export function lineTextEnd(state: EditorState, position: number): number {
  const {to} = state.doc.lineAt(position)
  const node = nodeAt(state, to, -1)
  return node.name === "HardBreak" && node.from < to ? node.from : to
}

/** Whether a line's text begins (direction -1) or ends (1) at a position: no more than a line break's mark is left. */
export function isTextEdge(state: EditorState, position: number, direction: -1 | 1): boolean {
  if (direction < 0) return position === lineTextStart(state, position)
  return /^[ \t]*\\?$/.test(state.sliceDoc(position, state.doc.lineAt(position).to))
}

/**
 * A caret that comes to the edge of a line's text from elsewhere stands outside of the formats and links there, whose marks
 * don't show: what is typed next is plain text. One that was in such a format or beside it goes where it is put.
 */
export function outsideFormats(state: EditorState, position: number, previous: number): number {
  for (const direction of [-1, 1] as const) {
    const format = outermostFormatAt(state, position, direction)
    if (!format || (previous >= format.from && previous <= format.to)) continue
    const edge = direction > 0 ? format.to : format.from
    if (isTextEdge(state, edge, direction)) return edge
  }
  return position
}
