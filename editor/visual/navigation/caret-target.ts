import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {codeContextAt, isHeading, quotePrefix} from "../../syntax"

const isMarker = (name: string) => name === "QuoteMark" || name === "ListMark" || name === "TaskMarker"

const holdsText = (node: SyntaxNode) =>
  /^(?:FrontMatter|Paragraph|Task|FencedCode|CodeBlock)$/.test(node.name) || isHeading(node)

/** The innermost block with text at the start or end of a block. */
function edgeBlock(block: SyntaxNode, atEnd: boolean): SyntaxNode {
  let node = block
  while (!holdsText(node)) {
    let child = atEnd ? node.lastChild : node.firstChild
    while (child && isMarker(child.name)) child = atEnd ? child.prevSibling : child.nextSibling
    if (!child) break
    node = child
  }
  return node
}

function codeTarget(state: EditorState, node: SyntaxNode, atEnd: boolean) {
  const context = codeContextAt(state, node.from)
  if (context) return atEnd ? context.to : context.from
  return Math.min(state.doc.lineAt(node.from).to + 1, node.to)
}

const itemMarker = /^[ \t]*(?:[-+*]|\d+[.)])[ \t]+(?:\[[ xX]\][ \t]+)?/

/** Where a block's line begins to be its own text. */
function textStart(state: EditorState, {from}: SyntaxNode) {
  const line = state.doc.lineAt(from)
  const prefix = quotePrefix(line.text)
  const marker = itemMarker.exec(line.text.slice(prefix.length))?.[0] ?? ""
  return Math.max(from, line.from + prefix.length + marker.length)
}

/**
 * Where the caret goes at the start or end of a block's text.
 * @param rawHeadingStart the start of a heading is before its "#" marks, not behind them
 */
export function caretTargetIn(
  state: EditorState,
  block: SyntaxNode,
  atEnd: boolean,
  rawHeadingStart = false,
): number {
  const node = edgeBlock(block, atEnd)
  if (node.name === "FencedCode") return codeTarget(state, node, atEnd)
  if (atEnd) return node.to
  if (node.name === "CodeBlock") return node.from
  const mark = !rawHeadingStart && node.name.startsWith("ATXHeading") && node.getChild("HeaderMark")
  if (!mark) return textStart(state, node)
  const line = state.doc.lineAt(mark.to)
  return mark.to + /^[ \t]*/.exec(line.text.slice(mark.to - line.from))![0].length
}
