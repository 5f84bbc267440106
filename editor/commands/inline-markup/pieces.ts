// Text as pieces of one formatting each: what lies between the marks, and which marks are around it.
import type {SyntaxNode, Tree} from "@lezer/common"
import {readHtmlTag} from "../../markdown/html-tags"
import type {TextRange} from "../../syntax"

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

/** Whether markup is a link like "[[note|text]]", whose text holds no other. */
export const isWikiLink = ({kind, open}: Pick<Markup, "kind" | "open">) =>
  kind === "Link" && open.startsWith("[[")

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

/** What brackets are that lead nowhere: text as they show, or marks that others can't reach over. */
type Brackets = "text" | "marks"

/** Where the text of a link or the label of a footnote stands. */
function linkText(node: SyntaxNode, source: string, brackets: Brackets): TextRange | undefined {
  const {from, to} = node
  const wikiLink = /^\[\[(?:[^\]|]*\|)?(?=.*\]\]$)/.exec(source)
  if (wikiLink) return {from: from + wikiLink[0].length, to: to - 2}
  const [opening, closing, address] = node.getChildren("LinkMark")
  const isMarked = address || brackets === "marks" || source.startsWith("[^")
  return closing && isMarked ? {from: opening!.to, to: closing.from} : undefined
}

/** What stands between the first and the last mark of a node. */
function markupOf(node: SyntaxNode, read: ReadText, brackets: Brackets): Markup | undefined {
  const {firstChild, lastChild, from, to, name} = node
  // Its marks are no nodes.
  if (name === "InlineMath")
    return {kind: name, from, innerFrom: from + 1, innerTo: to - 1, to, open: "$", close: "$"}
  const isDelimited = delimited.has(name) && firstChild && lastChild
  const text =
    name === "Link"
      ? linkText(node, read(from, to), brackets)
      : isDelimited && {from: firstChild.to, to: lastChild.from}
  if (!text || text.from >= text.to) return
  const {from: innerFrom, to: innerTo} = text
  return {kind: name, from, innerFrom, innerTo, to, open: read(from, innerFrom), close: read(innerTo, to)}
}

/** The pieces of a block's text within a range, in order. Markup without text counts as text itself. */
export function piecesOf(
  block: SyntaxNode | Tree,
  range: {from: number; to: number},
  read: ReadText,
  brackets: Brackets = "text",
): Piece[] {
  const pieces: Piece[] = []
  const add = (from: number, to: number, markup: readonly Markup[]) => {
    const start = Math.max(from, range.from)
    const end = Math.min(to, range.to)
    if (start < end) pieces.push({from: start, to: end, markup})
  }
  const visit = (parent: SyntaxNode, from: number, to: number, around: readonly Markup[]) => {
    const inner: Markup[] = []
    const nodes = new Map<Markup, SyntaxNode>()
    const findIn = (node: SyntaxNode) => {
      inner.push(...htmlPairs(node, read).filter(pair => pair.innerFrom < pair.innerTo))
      for (let child = node.firstChild; child; child = child.nextSibling) {
        const markup = markupOf(child, read, brackets)
        if (markup) {
          inner.push(markup)
          if (!isWikiLink(markup)) nodes.set(markup, child)
        } else if (child.name === "Link") findIn(child)
      }
    }
    findIn(parent)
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
