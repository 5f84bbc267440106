// Inline HTML: its tags hide, and what stands between them looks as the element makes it look.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {isInlineHtmlTagAllowed} from "../../../markdown"
import {type HtmlTag, htmlElementEnds, readHtmlTag} from "../../../markdown/html-tags"
import {isHeading, isRawBlock, type TextRange} from "../../../syntax"
import {InlineHtmlWidget} from "../../widgets/inline-html"
import {TextWidget} from "../../widgets/text"
import type {InlinePass} from "./pass"

const tagNames =
  "u|sub|sup|span|font|b|strong|i|em|ins|s|del|strike|mark|code|kbd|samp|a|abbr|q|time|big|small|cite|dfn|var|img"

/** Pattern of what an inline element begins with. */
export const inlineTagStart = `<(?:${tagNames})\\b`

const unescapedTagStart = new RegExp(`(?<!\\\\)${inlineTagStart}`, "gi")

const longestParagraph = 16384

export const isTagAllowed = ({editor}: InlinePass, name: string) =>
  isInlineHtmlTagAllowed(editor.syntaxOptions, name)

/** More elements in each other than anybody writes; the tags of those further in stay text. */
const deepest = 32

/** The paragraph or heading of several lines that a line lies in. */
function multilineText(state: EditorState, start: SyntaxNode): SyntaxNode | undefined {
  for (let node: SyntaxNode | null = start; node; node = node.parent) {
    if (node.name === "InlineCode" || isRawBlock(node)) return
    if (node.name !== "Paragraph" && !isHeading(node)) continue
    const isShort = node.to - node.from <= longestParagraph
    return isShort && state.doc.lineAt(node.from).to < node.to ? node : undefined
  }
}

/** The allowed inline elements that begin on one line and end on a later one. */
function multilineInlineHtmlRanges(pass: InlinePass): TextRange[] {
  const {state, tree, lines} = pass
  const blocks = new Map<number, SyntaxNode>()
  for (const {from, to} of lines) {
    const block = multilineText(state, tree.resolve(Math.min(from + 1, to), 1))
    if (block) blocks.set(block.from, block)
  }
  const found: TextRange[] = []
  for (const block of blocks.values()) {
    const text = pass.text(block)
    const ends = htmlElementEnds(text)
    let resume = 0
    for (const {index} of text.matchAll(unescapedTagStart)) {
      const end = ends.get(index)
      if (index < resume || end === undefined) continue
      const tag = readHtmlTag(text, index)
      if (!tag || !isTagAllowed(pass, tag.name)) continue
      if (!text.slice(index, end).includes("\n") || pass.isInsideRaw(block.from + index)) continue
      found.push({from: block.from + index, to: block.from + end})
      resume = end
    }
  }
  return found
}

function markContent({list}: InlinePass, range: TextRange, element: Element) {
  const {localName} = element
  const attributes: Record<string, string> = {}
  for (const {name, value} of element.attributes) if (name !== "class") attributes[name] = value
  const codeClass = localName === "kbd" || localName === "samp" ? " qz-inline-code" : ""
  const ownClass = element.className && ` ${element.className}`
  list.mark(range.from, range.to, {
    tagName: localName,
    attributes,
    class: `qz-html-inline${ownClass}${codeClass}`,
  })
}

/** Marks what stands between two tags. Tags whose element isn't let through stay text. */
function decoratePair(pass: InlinePass, start: TextRange, end: TextRange, name: string, shown: boolean) {
  const element = isTagAllowed(pass, name) && pass.cache.element(pass.text(start), pass.text(end), name)
  if (!element) return
  markContent(pass, {from: start.to, to: end.from}, element)
  for (const tag of [start, end]) pass.list.hideOrMark(shown, tag.from, tag.to)
}

/** The character that a reference such as "&amp;" stands for. */
function decodeReference(reference: string) {
  const template = document.createElement("template")
  template.innerHTML = reference
  return template.content.textContent ?? ""
}

const characterReference = /&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/gi

function decodeReferences(pass: InlinePass, from: number, text: string, tags: readonly TextRange[]) {
  for (const {0: reference, index} of text.matchAll(characterReference)) {
    const range = {from: from + index, to: from + index + reference.length}
    if (tags.some(tag => tag.from <= range.from && tag.to >= range.to) || pass.isInsideRaw(range.from))
      continue
    const character = decodeReference(reference)
    if (character !== reference) pass.list.replace({...range, widget: new TextWidget(character)})
  }
}

function decorateEmptyElement(pass: InlinePass, {name}: HtmlTag, range: TextRange, shown: boolean) {
  if (!isTagAllowed(pass, name) || pass.isCovered(range.from, range.to)) return
  if (shown && name !== "br") return pass.list.marker(range.from, range.to)
  const source = pass.text(range)
  const widget = new InlineHtmlWidget(pass.editor, source, source.length, {markdown: true})
  pass.list.replace({...range, widget})
}

/** Decorates a balanced element that begins at a position of the document. */
export function decorateElement(pass: InlinePass, from: number, text: string) {
  const shown = pass.isShown(from, from + text.length)
  const open: (TextRange & {name: string})[] = []
  const tags: TextRange[] = []
  for (let at = 0; at >= 0; ) {
    const position = from + at
    const tag = pass.isClaimed(position) || pass.isInsideRaw(position) ? undefined : readHtmlTag(text, at)
    at = text.indexOf("<", tag?.end ?? at + 1)
    if (!tag) continue
    const range = {from: position, to: from + tag.end}
    tags.push(range)
    if (tag.selfClosing) decorateEmptyElement(pass, tag, range, shown)
    else if (!tag.closing) open.push({...range, name: tag.name})
    else if (open.at(-1)?.name === tag.name) {
      const start = open.pop()!
      if (open.length < deepest) decoratePair(pass, start, range, tag.name, shown)
    }
  }
  if (!shown) decodeReferences(pass, from, text, tags)
}

/** The elements that reach over line ends; each is decorated once, whichever of its lines are visible. */
export function decorateMultilineElements(pass: InlinePass) {
  const elements = multilineInlineHtmlRanges(pass)
  pass.multilineElements.push(...elements)
  for (const element of elements) if (pass.tests.caretAt(element.from, element.to)) pass.active.push(element)
  for (const element of elements) decorateElement(pass, element.from, pass.text(element))
}

/** Elements around the caret show their source, and so does everything in them. */
export function activateElements(pass: InlinePass) {
  for (const {text, from: start} of pass.lines) {
    if (!text.includes("<")) continue
    const ends = htmlElementEnds(text)
    let resume = 0
    for (const {index} of text.matchAll(unescapedTagStart)) {
      const from = start + index
      const end = ends.get(index)
      if (index < resume || end === undefined) continue
      if (!pass.tests.caretAt(from, start + end) || pass.isClaimed(from)) continue
      const tag = readHtmlTag(text, index)
      if (!tag || !isTagAllowed(pass, tag.name) || pass.isInsideRaw(from)) continue
      pass.active.push({from, to: start + end})
      // What lies inside shows with it.
      resume = end
    }
  }
}
