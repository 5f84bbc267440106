import {syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  codeContextAt,
  continuedPrefix,
  isBlankQuoteLine,
  isHeadingName,
  nodeAt,
  quotePrefix,
  type TextRange,
  topLevelBlock,
} from "../../syntax"
import {currentBlockRange} from "../current-block"
import {headingFoldAfter} from "../folding"

/** A block that the user can take as a thing. */
export interface BlockTarget extends TextRange {
  /** Name of its syntax node. */
  name: string
  /** What further lines of it begin with, since it stands in a quote or a list. */
  prefix: string
}

export const isHeadingTarget = ({name}: BlockTarget) => isHeadingName(name)

const alert = /^[ \t]*>[ \t]*\[![a-z]+\]/i

/** A quote is taken as a whole by its first line, and an alert by any. */
function wholeQuote({doc}: EditorState, block: SyntaxNode, line: TextRange) {
  const first = doc.lineAt(block.from)
  return block.name === "Blockquote" && (first.from === line.from || alert.test(first.text))
}

/** Blanks in front of indented code belong to it. */
function withIndentation({doc}: EditorState, {from, to}: TextRange): TextRange {
  const line = doc.lineAt(from)
  return line.text.slice(0, from - line.from).trim() ? {from, to} : {from: line.from, to}
}

/** The block at a position: what a handle beside it moves, copies, folds or deletes. */
export function blockTargetAt(state: EditorState, position: number): BlockTarget {
  const line = state.doc.lineAt(position)
  if (isBlankQuoteLine(line.text) && !codeContextAt(state, position)) {
    const prefix = quotePrefix(line.text)
    return {from: line.from + prefix.length, to: line.to, name: "Paragraph", prefix}
  }
  const contentStart = line.from + /^[ \t]*/.exec(line.text)![0].length
  const block = topLevelBlock(nodeAt(state, contentStart, 1))
  if (wholeQuote(state, block, line)) return {from: block.from, to: block.to, name: block.name, prefix: ""}

  const code = codeContextAt(state, position)
  const {from, to} = code?.fenced ? code.node : currentBlockRange(state, position)
  const first = state.doc.lineAt(from)
  const prefix = continuedPrefix(first.text.slice(0, from - first.from))
  const {name} = topLevelBlock(syntaxTree(state).resolve(from, 1), true)
  return {...(prefix.trim() ? {from, to} : withIndentation(state, {from, to})), name, prefix}
}

/** What is moved, copied or deleted with a block: all that is folded in it, too. */
export function withFolded(state: EditorState, target: BlockTarget): BlockTarget {
  const fold = isHeadingTarget(target) && headingFoldAfter(state, state.doc.lineAt(target.to).to)
  if (!fold) return target
  // The blank lines below it stay, as with any block.
  const {length} = state.sliceDoc(fold.from, fold.to).trimEnd()
  return {...target, to: fold.from + length}
}

/** A block's text as it would stand outside of its quote or list. */
export function bodyOf({doc}: EditorState, {from, to, prefix}: BlockTarget): string {
  const quoteDepth = prefix.split(">").length - 1
  const outside = (line: string) => {
    const markers = quotePrefix(line, quoteDepth).length
    return line
      .slice(markers)
      .replace(/^[ \t]*/, blanks => blanks.slice(Math.max(0, prefix.length - markers)))
  }
  const [first = "", ...others] = doc.sliceString(from, to).split("\n")
  return [first, ...others.map(outside)].join("\n")
}
