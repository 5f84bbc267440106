import MarkdownIt, {type Env, type MarkdownIt as Tokenizer} from "markdown-it"
import {installRules} from "./rules"
import type {SyntaxOptions} from "./syntax-options"

export type {Token} from "markdown-it"
export type {Tokenizer}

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
}

/** The tokenizer for a set of syntax options: parsing only, so it needs no DOM and no typesetter. */
export function createTokenizer(options: SyntaxOptions): Tokenizer {
  const md = new MarkdownIt({html: options.html.enabled, linkify: true, breaks: true})
  installRules(md, options)
  return md
}
