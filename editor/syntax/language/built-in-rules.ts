import {Language, LanguageSupport} from "@codemirror/language"
import type {BlockContext, Element, LeafBlock, LeafBlockParser, Line, MarkdownParser} from "@lezer/markdown"
import {continuesContainers} from "../../markdown/open-containers"
import {isHashOnlyLine} from "../../markdown/rules/heading"
import {boundedRules, type InlineRule} from "./bounded-inline"
import {isDeep, startsItem} from "./line-starts"

const hash = 35

const isHashOnly = (line: Line) => line.next === hash && isHashOnlyLine(line.text.slice(line.pos))

/** All that an inline construct can begin with. */
const inlineSyntax = /[\\&`*_<[\]~^=:$@\n]|www\./

type BlockRule = (cx: BlockContext, line: Line) => boolean | null
type LeafRule = (cx: BlockContext, leaf: LeafBlock) => LeafBlockParser | null
type EndRule = (cx: BlockContext, line: Line, leaf: LeafBlock) => boolean

/**
 * Whether a line begins a list outside of the item or quote that a paragraph is in: any item does. Within them only one
 * with text and the number 1 ends the paragraph.
 */
const startsListOutside: EndRule = (cx, line) => !continuesContainers(cx, line) && startsItem(line)

const footnoteStart = /^\[\^[^\]\n]+\]:/

/** A footnote may stand right below a text. */
const startsFootnote: EndRule = (_cx, line) => !isDeep(line) && footnoteStart.test(line.text.slice(line.pos))

/** By their first lines: asking the text of a long paragraph at each of its lines takes long. */
const footnotes = new WeakMap<LeafBlock, boolean>()

function isFootnote(leaf: LeafBlock): boolean {
  let answer = footnotes.get(leaf)
  if (answer === undefined) footnotes.set(leaf, (answer = footnoteStart.test(leaf.content)))
  return answer
}

/** As for the renderer, only lines that are indented like code go on in the text of a footnote. */
const endsFootnote: EndRule = (_cx, line, leaf) => !isDeep(line) && isFootnote(leaf)

/** The rules that a parser holds. Its configuration can add and remove them, but not change the built-in ones. */
interface ParserRules {
  blockNames: string[]
  blockParsers: (BlockRule | undefined)[]
  leafBlockParsers: (LeafRule | undefined)[]
  inlineNames: string[]
  inlineParsers: (InlineRule | undefined)[]
  endLeafBlock: EndRule[]
  parseInline(text: string, offset: number): Element[]
}

/** Reads a list so that it and its items begin at their markers, not with the indentation before those. */
const listFromMarker =
  (parse: BlockRule): BlockRule =>
  (cx, line) => {
    const {basePos} = line
    line.basePos = line.pos
    const answer = parse(cx, line)
    if (answer === false) line.basePos = basePos
    return answer
  }

/**
 * Reads HTML so that an empty line ends it in a quote too. The rule looks at whole lines, and there the quote's mark
 * stands on an empty one.
 */
const htmlWithinQuote =
  (parse: BlockRule): BlockRule =>
  (cx, line) => {
    let hidden: string | undefined
    const nextLine = cx.nextLine.bind(cx)
    cx.nextLine = () => {
      const hasNext = nextLine()
      const isEmpty = hasNext && line.markers.length > 0 && !line.text.slice(line.basePos).trim()
      hidden = isEmpty ? line.text : undefined
      // As long as it was: what follows a comment that goes on is found by the lengths of the lines before it.
      if (isEmpty) line.text = " ".repeat(line.text.length)
      return hasNext
    }
    try {
      return parse(cx, line)
    } finally {
      Reflect.deleteProperty(cx, "nextLine")
      if (hidden !== undefined) line.text = hidden
    }
  }

/** Built-in rules of blocks that are read a little otherwise. */
const changedBlocks: Readonly<Record<string, (parse: BlockRule) => BlockRule>> = {
  BulletList: listFromMarker,
  OrderedList: listFromMarker,
  HTMLBlock: htmlWithinQuote,
}

/**
 * Changes what the built-in rules make of some lines. As the renderer does, it reads as text a line of nothing but "#"
 * marks, which neither is a heading nor ends a paragraph, and a line that is indented by four columns or more. Where
 * there are footnotes, a definition of one word is none of a link's address, and ends with its line.
 */
export function withChangedRules(
  {language, support}: LanguageSupport,
  hasFootnotes: boolean,
): LanguageSupport {
  const parser = (language.parser as MarkdownParser).configure({})
  const rules = parser as unknown as ParserRules
  rules.blockParsers = rules.blockParsers.map((parse, index) => {
    if (!parse) return parse
    const rule = changedBlocks[rules.blockNames[index]!]?.(parse) ?? parse
    return (cx, line) => (isDeep(line) || isHashOnly(line) ? false : rule(cx, line))
  })
  const references = rules.blockNames.indexOf("LinkReference")
  const reference = rules.leafBlockParsers[references]!
  if (hasFootnotes)
    rules.leafBlockParsers[references] = (cx, leaf) =>
      leaf.content.startsWith("[^") ? null : reference(cx, leaf)
  rules.inlineParsers = rules.inlineParsers.map((parse, index) => {
    const bound = boundedRules[rules.inlineNames[index]!]
    return parse && bound ? bound(parse) : parse
  })
  rules.endLeafBlock = [
    startsListOutside,
    ...(hasFootnotes ? [startsFootnote, endsFootnote] : []),
    ...rules.endLeafBlock.map<EndRule>(ends => (cx, line, leaf) => !isHashOnly(line) && ends(cx, line, leaf)),
  ]
  // Most cells of a table, and many lines, hold plain text: trying every rule at every character tells nothing.
  const parseInline = rules.parseInline.bind(parser)
  rules.parseInline = (text, offset) => (inlineSyntax.test(text) ? parseInline(text, offset) : [])
  return new LanguageSupport(new Language(language.data, parser, [], language.name), support)
}
