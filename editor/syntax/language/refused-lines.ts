import {Language, LanguageSupport} from "@codemirror/language"
import type {BlockContext, LeafBlock, Line, MarkdownParser} from "@lezer/markdown"
import {isHashOnlyLine} from "../../markdown/rules/heading"

const hash = 35

const isHashOnly = (line: Line) => line.next === hash && isHashOnlyLine(line.text.slice(line.pos))

/** Where indented code would start, were it not switched off. */
const isDeep = (line: Line) => line.next >= 0 && line.indent >= line.baseIndent + 4

/** The rules that a parser holds. Its configuration can add and remove them, but not change the built-in ones. */
interface ParserRules {
  blockParsers: (((cx: BlockContext, line: Line) => boolean | null) | undefined)[]
  endLeafBlock: ((cx: BlockContext, line: Line, leaf: LeafBlock) => boolean)[]
}

/**
 * Reads as text what the renderer does: a line of nothing but "#" marks, which neither is a heading nor ends a
 * paragraph, and a line that is indented by four columns or more.
 */
export function withoutHashOnlyHeadings({language, support}: LanguageSupport): LanguageSupport {
  const parser = (language.parser as MarkdownParser).configure({})
  const rules = parser as unknown as ParserRules
  rules.blockParsers = rules.blockParsers.map(
    parse => parse && ((cx, line) => (isDeep(line) || isHashOnly(line) ? false : parse(cx, line))),
  )
  rules.endLeafBlock = rules.endLeafBlock.map(
    ends => (cx, line, leaf) => !isHashOnly(line) && ends(cx, line, leaf),
  )
  return new LanguageSupport(new Language(language.data, parser, [], language.name), support)
}
