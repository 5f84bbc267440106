import {type MarkdownBlock, topLevelBlocks} from "./blocks"
import {type FootnoteDefinition, footnoteDefinitions} from "./footnotes"
import {isSyntaxEnabled, normalizeSyntaxOptions, type SyntaxOptions} from "./syntax-options"
import {createTokenizer} from "./tokenizer"
import type {LinkReference, MarkdownEnvironment, Token, Tokenizer} from "./tokens"

interface ParsedText {
  text: string
  tokens: Token[]
  environment: MarkdownEnvironment
}

/**
 * Parses Markdown under a set of syntax options and answers questions about a text. It makes no HTML, so it also
 * runs in workers. The last parse is kept: many questions about one text cost one parse.
 */
export class MarkdownReader {
  readonly md: Tokenizer
  protected last?: ParsedText

  constructor(readonly options: SyntaxOptions = normalizeSyntaxOptions()) {
    this.md = createTokenizer(options)
  }

  protected parseAfresh(text: string): ParsedText {
    const environment: MarkdownEnvironment = {}
    return {text, tokens: this.md.parse(text, environment), environment}
  }

  protected read(text: string): ParsedText {
    if (this.last?.text !== text) this.last = this.parseAfresh(text)
    return this.last
  }

  parse(text: string): Token[] {
    return this.read(text).tokens
  }

  /** The top-level blocks in document order. The text must have line feeds only. */
  blocks(text: string): MarkdownBlock[] {
    return topLevelBlocks(text, this.parse(text))
  }

  footnotes(text: string): FootnoteDefinition[] {
    if (!isSyntaxEnabled(this.options, "extended", "footnotes")) return []
    return footnoteDefinitions(text, this.blocks(text), this.read(text).environment)
  }

  /** The link reference definitions by normalised label. */
  references(text: string): Record<string, LinkReference> {
    return this.read(text).environment.references ?? {}
  }
}
