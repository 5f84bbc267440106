import {Language, LanguageSupport, ParseContext} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import {type Input, Parser, TreeFragment} from "@lezer/common"

interface ParseAdjustment {
  /** Offset of a character that the parser reads as "x". */
  mask?: number
  /** Offset of a character that must be parsed afresh. */
  invalidate?: number
}

/** The text with one character replaced while it is read; nothing is copied. */
class MaskedInput implements Input {
  constructor(
    private readonly inner: Input,
    private readonly at: number,
  ) {}

  get length() {
    return this.inner.length
  }

  get lineChunks() {
    return this.inner.lineChunks
  }

  private mask(text: string, from: number) {
    const index = this.at - from
    return index < 0 || index >= text.length ? text : `${text.slice(0, index)}x${text.slice(index + 1)}`
  }

  chunk(from: number) {
    return this.mask(this.inner.chunk(from), from)
  }

  read(from: number, to: number) {
    return this.mask(this.inner.read(from, to), from)
  }
}

class AdjustedParser extends Parser {
  constructor(
    private readonly inner: Parser,
    private readonly adjust: (state: EditorState, reusesTree: boolean) => ParseAdjustment | undefined,
  ) {
    super()
  }

  createParse(
    input: Input,
    fragments: readonly TreeFragment[],
    ranges: readonly {from: number; to: number}[],
  ) {
    const state = ParseContext.get()?.state
    const {mask, invalidate} = (state && this.adjust(state, fragments.length > 0)) ?? {}
    const at = invalidate
    return this.inner.startParse(
      mask === undefined ? input : new MaskedInput(input, mask),
      at === undefined
        ? fragments
        : TreeFragment.applyChanges(fragments, [{fromA: at, toA: at + 1, fromB: at, toB: at + 1}]),
      ranges,
    )
  }
}

/** A language whose parser is told, before every parse, what to read differently in the state at hand. */
export function withAdjustedParsing(
  {language, support}: LanguageSupport,
  adjust: (state: EditorState, reusesTree: boolean) => ParseAdjustment | undefined,
): LanguageSupport {
  const parser = new AdjustedParser(language.parser, adjust)
  return new LanguageSupport(new Language(language.data, parser, [], language.name), support)
}
