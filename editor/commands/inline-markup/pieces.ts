// Text as pieces of one formatting each: what lies between the marks, and which marks are around it.
import type {SyntaxNode, Tree} from "@lezer/common"
import {readHtmlTag} from "../../markdown/html-tags"

/** The syntax nodes that Markdown delimiters produce. */
export const markDelimiterNodes: Readonly<Record<string, string>> = {
  "**": "StrongEmphasis",
  "*": "Emphasis",
  "~~": "Strikethrough",
  "==": "Highlight",
  "`": "InlineCode",
  "~": "Subscript",
  "^": "Superscript",
  $: "InlineMath",
}

const delimited = new Set(Object.values(markDelimiterNodes))

/** Whether markup makes code or a formula of its text, in which no other means anything. */
export const isLiteral = ({kind}: Pick<Markup, "kind">) => /^Inline(?:Code|Math)$/.test(kind)

/** A pair of marks with text between them. */
export interface Markup {
  /** Name of the syntax node, or the tag of an HTML element with its attributes: "<u>". */
  kind: string
  from: number
  innerFrom: number
  innerTo: number
  to: number
  open: string
  close: string
}

export interface Piece {
  from: number
  to: number
  /** From the outside in. */
  markup: readonly Markup[]
}

/** Reads the text of a range. */
export type ReadText = (from: number, to: number) => string

/** The kind of markup that an opening tag makes. */
export const tagKind = (tag: string) => (/\s/.test(tag) ? tag : tag.toLowerCase())

/** Tags count as markup when the closing one stands beside the opening one, not inside other markup. */
function htmlPairs(parent: SyntaxNode, read: ReadText): Markup[] {
  const open: {name: string; from: number; to: number}[] = []
  const pairs: Markup[] = []
  for (const {from, to} of parent.getChildren("HTMLTag")) {
    const tag = readHtmlTag(read(from, to), 0)
    if (!tag || tag.selfClosing) continue
    const {name} = tag
    if (!tag.closing) open.push({name, from, to})
    else if (open.at(-1)?.name === name) {
      const start = open.pop()!
      pairs.push({
        kind: tagKind(read(start.from, start.to)),
        from: start.from,
        innerFrom: start.to,
        innerTo: from,
        to,
        open: read(start.from, start.to),
        close: read(from, to),
      })
    }
  }
  return pairs
}

/** What stands between the first and the last mark of a node; a link's text ends before its address. */
function markupOf(node: SyntaxNode, read: ReadText): Markup | undefined {
  const {firstChild, lastChild, from, to, name} = node
  // Its marks are no nodes.
  if (name === "InlineMath")
    return {kind: name, from, innerFrom: from + 1, innerTo: to - 1, to, open: "$", close: "$"}
  const last = name === "Link" ? node.getChildren("LinkMark")[1] : delimited.has(name) ? lastChild : undefined
  if (!firstChild || !last || last.from <= firstChild.to) return
  const innerFrom = firstChild.to
  const innerTo = last.from
  return {kind: name, from, innerFrom, innerTo, to, open: read(from, innerFrom), close: read(innerTo, to)}
}

/** The pieces of a block's text within a range, in order. Markup without text counts as text itself. */
export function piecesOf(
  block: SyntaxNode | Tree,
  range: {from: number; to: number},
  read: ReadText,
): Piece[] {
  const pieces: Piece[] = []
  const add = (from: number, to: number, markup: readonly Markup[]) => {
    const start = Math.max(from, range.from)
    const end = Math.min(to, range.to)
    if (start < end) pieces.push({from: start, to: end, markup})
  }
  const visit = (parent: SyntaxNode, from: number, to: number, around: readonly Markup[]) => {
    const inner: Markup[] = htmlPairs(parent, read).filter(pair => pair.innerFrom < pair.innerTo)
    const nodes = new Map<Markup, SyntaxNode>()
    for (let child = parent.firstChild; child; child = child.nextSibling) {
      const markup = markupOf(child, read)
      if (!markup) continue
      inner.push(markup)
      nodes.set(markup, child)
    }
    inner.sort((a, b) => a.from - b.from || b.to - a.to)
    let position = from
    const walk = (end: number, stack: readonly Markup[]) => {
      while (inner.length && inner[0]!.from < end) {
        const markup = inner.shift()!
        add(position, markup.from, stack)
        const within = [...stack, markup]
        const node = nodes.get(markup)
        if (node) visit(node, markup.innerFrom, markup.innerTo, within)
        else {
          position = markup.innerFrom
          walk(markup.innerTo, within)
        }
        position = markup.to
      }
      add(position, end, stack)
      position = end
    }
    walk(to, around)
  }
  visit("topNode" in block ? block.topNode : block, range.from, range.to, [])
  return pieces
}
