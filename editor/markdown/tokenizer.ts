import MarkdownIt from "markdown-it"
import {installRules} from "./rules"
import type {SyntaxOptions} from "./syntax-options"
import type {Tokenizer} from "./tokens"

/** The tokenizer for a set of syntax options: parsing only, so it needs no DOM and no typesetter. */
export function createTokenizer(options: SyntaxOptions): Tokenizer {
  const md = new MarkdownIt({html: options.html.enabled, linkify: true, breaks: true})
  installRules(md, options)
  return md
}
