// What a parse works with and gives.
import type {Env} from "markdown-it"

export type {MarkdownIt as Tokenizer, Token} from "markdown-it"

/** A link reference definition: `[label]: href "title"`. */
export interface LinkReference {
  href: string
  title: string
}

/** What a parse learns beside the tokens. */
export interface MarkdownEnvironment extends Env {
  /** By normalised label. */
  references?: Record<string, LinkReference>
  /** The labels of footnotes in the order of their first references; `refs` maps ":" + label to the place in it. */
  footnotes?: {refs: Record<string, number>; list: {label: string}[]}
  /** Lines stand as far in, and as near to each other, as in the editor. */
  keepsLines?: boolean
}
