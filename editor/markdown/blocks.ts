import type {Token} from "./tokens"

/** A top-level block of a text. */
export interface MarkdownBlock {
  from: number
  /** End of the block's last line, without its line feed. */
  to: number
  type: MarkdownBlockType
  /** From the block's opening to its closing token. */
  tokens: Token[]
  /** Fences only: the first word of the info string, in lower case. */
  language?: string
  /** The body of a fence, an HTML block, a math block or front matter; else empty. */
  content: string
  /** Headings only: 1 to 6. */
  level?: number
}

type MarkdownBlockType =
  | "paragraph"
  | "heading"
  | "blockquote"
  | "bullet_list"
  | "ordered_list"
  | "table"
  | "fence"
  | "html_block"
  | "hr"
  | "front_matter"
  | "math"

const blockType = (token: Token) =>
  (token.type === "qz_math_block" ? "math" : token.type.replace(/_open$/, "")) as MarkdownBlockType

/** The first word of a fence's info string, in lower case. */
export const fenceLanguage = (info: string) => info.trim().split(/\s/, 1)[0]!.toLowerCase()

function lineStarts(text: string): number[] {
  const starts = [0]
  for (let at = text.indexOf("\n"); at >= 0; at = text.indexOf("\n", at + 1)) starts.push(at + 1)
  return starts
}

/**
 * Where a block ends that the parser has read up to an offset. It counts the blank lines behind a list or a quote as
 * theirs, which part them from what follows, whatever becomes of them.
 */
function blockEnd(text: string, {nesting}: Token, from: number, parsedTo: number): number {
  const end = parsedTo > from && text[parsedTo - 1] === "\n" ? parsedTo - 1 : parsedTo
  if (nesting <= 0) return end
  const lineEnd = text.indexOf("\n", from + text.slice(from, end).trimEnd().length)
  return lineEnd < 0 ? end : Math.min(lineEnd, end)
}

/**
 * The top-level blocks of a text, in document order.
 * @param text with line feeds only
 * @param tokens its parse
 */
export function topLevelBlocks(text: string, tokens: Token[]): MarkdownBlock[] {
  const starts = lineStarts(text)
  const blocks: MarkdownBlock[] = []
  for (let index = 0; index < tokens.length; index++) {
    const first = tokens[index]!
    if (!first.map || first.level > 0 || first.nesting < 0) continue
    const start = index
    if (first.nesting > 0) while (tokens[++index]!.level > 0 || tokens[index]!.nesting >= 0);
    const from = starts[first.map[0]]!
    const type = blockType(first)
    blocks.push({
      from,
      to: blockEnd(text, first, from, starts[first.map[1]] ?? text.length),
      type,
      tokens: tokens.slice(start, index + 1),
      content: first.content,
      ...(type === "fence" && {language: fenceLanguage(first.info)}),
      ...(type === "heading" && {level: Number(first.tag.slice(1))}),
    })
  }
  return blocks
}
