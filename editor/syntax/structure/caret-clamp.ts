import type {EditorState} from "@codemirror/state"
import {type CodeContext, codeContextAt} from "../code-context"
import {closingFence, topNode} from "../nodes"
import {blankRunAt} from "./blank-runs"
import {ownTextStart, textMarkOn} from "./content-start"
import {trailingGapPosition} from "./document-end"
import {lineTextEnd} from "./text-edge"

/** Whether a closing fence follows its opening line directly: the block has no line for text yet. */
export function isEmptyClosedFence(state: EditorState, code: CodeContext | undefined): code is CodeContext {
  if (!code?.fenced || code.from !== code.to || !closingFence(code.node)) return false
  const {doc} = state
  return doc.lineAt(code.node.to).number === doc.lineAt(code.node.from).number + 1
}

/** A caret that comes from elsewhere to a heading or the text of a footnote goes behind its mark or label. */
function behindTextMark(state: EditorState, position: number, previous: number) {
  const mark = textMarkOn(state, position)
  const isInside = mark && previous >= mark.from && previous <= state.doc.lineAt(position).to
  return mark && !isInside ? Math.max(position, mark.to) : position
}

/** A caret on a blank line that doesn't show moves on to the next line that does. */
function offHiddenLine(state: EditorState, position: number, previous: number) {
  const {doc} = state
  const {number} = doc.lineAt(position)
  const run = blankRunAt(state, number)
  if (!run || run.keep) return position
  const step = position < previous ? -1 : 1
  for (let line = number; !run.inList && line !== number + 3 * step; line += step)
    if (line >= run.first && line <= run.last && run.keepAt(line)) return doc.line(line).from
  if (step > 0) return run.last < doc.lines ? doc.line(run.last + 1).from : doc.length
  return run.first > 1 ? doc.line(run.first - 1).to : 0
}

/** The lines of fences don't show: a caret on one belongs to the code, or in front of it when it comes from there. */
function offFenceLine(state: EditorState, position: number, previous: number): number {
  const {doc} = state
  // What stands before a fence is none of its node, but blanks there don't show either.
  const indentation = /^[ \t]*/.exec(doc.sliceString(position, Math.min(position + 100, doc.length)))![0]
  const start = position + indentation.length
  const code = codeContextAt(state, start) ?? codeContextAt(state, Math.max(0, position - 1))
  if (!code?.fenced || start < code.node.from || position > code.node.to) return position
  if (position > code.to) return closingFence(code.node) ? code.to : position
  const opener = doc.lineAt(code.node.from)
  if (position > opener.to || code.bodyFrom <= opener.to) return position
  const comesFromCode = previous >= code.from && previous <= code.to
  return comesFromCode && opener.number > 1
    ? clampCaretToContent(state, opener.from - 1, previous)
    : code.from
}

/** The properties that a document begins with. */
export function frontMatterNode(state: EditorState) {
  const first = topNode(state).firstChild
  return first?.name === "FrontMatter" ? first : undefined
}

/** Properties show as a card: where a caret goes that came to stand in them, if anything follows. */
export function belowFrontMatter(state: EditorState, position: number): number | undefined {
  const frontMatter = frontMatterNode(state)
  if (!frontMatter || position > frontMatter.to || frontMatter.to === state.doc.length) return
  return clampCaretToContent(state, frontMatter.to + 1, 0)
}

/** Where a caret goes that was put to a position the visual mode doesn't show. */
export function clampCaretToContent(state: EditorState, position: number, previous: number): number {
  const below = belowFrontMatter(state, position)
  if (below !== undefined) return below
  const last = state.doc.length
  const code =
    codeContextAt(state, Math.min(position, last)) ?? codeContextAt(state, Math.max(0, position - 1))
  if (isEmptyClosedFence(state, code) && position >= code.from && position <= code.node.to) return code.from
  // The line of the closing fence doesn't show.
  if (code?.fenced && closingFence(code.node) && position > code.to && position <= code.node.to)
    return code.to

  let caret = position === last ? (trailingGapPosition(state) ?? position) : position
  caret = behindTextMark(state, caret, previous)
  caret = offHiddenLine(state, caret, previous)
  // What is typed behind the mark of a line break would make text of it.
  caret = Math.min(caret, lineTextEnd(state, caret))
  return offFenceLine(state, Math.max(caret, ownTextStart(state, caret)), previous)
}
