import {type MarkdownBlock, topLevelBlocks} from "./blocks"
import {type FootnoteDefinition, footnoteDefinitions} from "./footnotes"
import {isSyntaxEnabled, normalizeSyntaxOptions, type SyntaxOptions} from "./syntax-options"
import {createTokenizer} from "./tokenizer"
import type {LinkReference, MarkdownEnvironment, Token, Tokenizer} from "./tokens"

/** Characters whose formats and links take a few hundredths of a second to find. */
const PIECE_LENGTH = 50_000

type CoreState = InstanceType<Tokenizer["core"]["State"]>

/** Finds the formats, links and the like within blocks, which takes most of the time. */
function* inlinePieces({tokens, md, env}: CoreState) {
  let length = 0
  for (const {type, content, children} of tokens) {
    if (type !== "inline" || !children) continue
    md.inline.parse(content, md, env, children)
    length += content.length
    if (length < PIECE_LENGTH) continue
    length = 0
    yield
  }
}

function parseInline(state: CoreState) {
  for (const _ of inlinePieces(state));
}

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
    this.md.core.ruler.at("inline", parseInline)
  }

  protected parseAfresh(text: string): ParsedText {
    const environment: MarkdownEnvironment = {}
    return {text, tokens: this.md.parse(text, environment), environment}
  }

  /** Reads a text in steps, so that others get their turn while it is a long one. */
  protected *readInPieces(text: string): Generator<void, ParsedText> {
    if (this.last?.text === text) return this.last
    const {core} = this.md
    const environment: MarkdownEnvironment = {}
    const state = new core.State(text, this.md, environment)
    for (const rule of core.ruler.getRules("")) {
      if (rule === parseInline) yield* inlinePieces(state)
      else rule(state)
      yield
    }
    this.last = {text, tokens: state.tokens, environment}
    return this.last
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
