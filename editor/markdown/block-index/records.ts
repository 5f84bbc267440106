import type {FootnoteDefinition} from "../footnotes"
import type {LinkReference} from "../tokens"

export type IndexedBlockType =
  | "heading"
  | "front_matter"
  | "table"
  /** These in a quote or list item, from behind the marks of its first line. Of fences only those of diagrams. */
  | "nested_table"
  | "nested_math"
  | "nested_fence"
  | "fence"
  | "html_block"
  | "math"
  /** Only paragraphs that hold nothing but "[toc]", one link or one wiki embed. */
  | "paragraph"
  | "image"
  | "multiline_image"

/** A block that the visual surface may replace by a widget. */
export interface IndexedBlock {
  from: number
  /** End of the last line's text. */
  to: number
  type: IndexedBlockType
  /** Always empty; there so that an indexed block reads like one of the renderer. */
  tokens: readonly never[]
  /** First word of a fence's info string, in lower case. */
  language?: string
  /** Body of a fence, text of an HTML block, source of math or front matter, a nested table without marks around it. */
  content?: string
  /** Of headings: 1 to 6. */
  level?: number
  /** Of headings: their text as written. */
  heading?: string
}

/** What the visual surface needs to know of a whole document. */
export interface MarkdownIndex {
  /** Sorted by their start. */
  blocks: readonly IndexedBlock[]
  footnotes: readonly FootnoteDefinition[]
  /** Link reference definitions by their normalised label. */
  references: Readonly<Record<string, LinkReference>>
}

export const emptyIndex: MarkdownIndex = {blocks: [], footnotes: [], references: {}}
