import type {EditorState, Line} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {
  alertHeadOf,
  codeContextAt,
  containerPrefixLength,
  continuedPrefix,
  isBlankQuoteLine,
  isHeadingName,
  isListItem,
  nodeAt,
  outward,
  quoteDepthOf,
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

/** The quote that a line stands for: by its first line it is taken as a whole, and an alert by any. */
function wholeQuote(state: EditorState, line: Line): SyntaxNode | undefined {
  const start = line.from + containerPrefixLength(line.text)
  return [...outward(nodeAt(state, start, start < line.to ? 1 : -1))].findLast(
    node => node.name === "Blockquote" && (node.from >= line.from || alertHeadOf(state, node)?.isAlone),
  )
}

/** How many blanks before a block belong to it, and not to the quote around it. */
const ownBlanks = (before: string) => /(?:^|>[ \t]?)([ \t]*)$/.exec(before)?.[1]?.length ?? 0

/** The block at a position: what a handle beside it moves, copies, folds or deletes. */
export function blockTargetAt(state: EditorState, position: number): BlockTarget {
  const line = state.doc.lineAt(position)
  const code = codeContextAt(state, position)
  if (isBlankQuoteLine(line.text) && !code) {
    const prefix = quotePrefix(line.text)
    return {from: line.from + prefix.length, to: line.to, name: "Paragraph", prefix}
  }
  const node = wholeQuote(state, line) ?? (code?.fenced ? code.node : undefined)
  const {from, to} = node ?? currentBlockRange(state, position)
  const {name} = node ?? topLevelBlock(nodeAt(state, from, 1), true)
  const first = state.doc.lineAt(from)
  const before = first.text.slice(0, from - first.from)
  const prefix = isListItem(node?.parent) ? before : before.slice(0, before.length - ownBlanks(before))
  return {from: first.from + prefix.length, to, name, prefix: continuedPrefix(prefix)}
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
  const quoteDepth = quoteDepthOf(prefix)
  const outside = (line: string) => {
    const markers = quotePrefix(line, quoteDepth).length
    return line
      .slice(markers)
      .replace(/^[ \t]*/, blanks => blanks.slice(Math.max(0, prefix.length - markers)))
  }
  const [first = "", ...others] = doc.sliceString(from, to).split("\n")
  return [first, ...others.map(outside)].join("\n")
}
