import {isLocalReference} from "../../../packages/core"
import type {Token} from "../tokens"
import {type BlockAnchor, blockAnchors} from "./block-anchors"
import type {WikiLink} from "./link"
import {wikiMarkdownParser} from "./parser"
import {type LineIndex, lineIndex, type TextPlace, textPlace} from "./places"

/** A link to a file of the workspace, as it stands in a document. */
export interface DocumentLink extends Partial<Omit<WikiLink, "from" | "to">> {
  kind: "wiki" | "markdown"
  /** Where it stands in the whole text. */
  from: number
  to: number
  /** The target as written in wiki links, as an address in Markdown links; with its fragment. */
  path: string
  label: string
  embed: boolean
  raw: string
  /** The path that was given for the document. */
  sourceFile: string
  /** The line in which it stands. */
  context: string
}

/** A heading with its section. */
export interface WikiHeading {
  text: string
  level: number
  from: number
  /** The start of the next line. */
  to: number
  /** The end of its section: the next heading of the same or a higher rank. */
  end: number
  /** The texts of the headings around it and its own. */
  path: string[]
  /** Whether it stands in a quote or list. */
  isNested: boolean
}

/** What other documents can refer to in a text, and what it refers to itself. */
export interface WikiDocument {
  content: string
  links: DocumentLink[]
  headings: WikiHeading[]
  blocks: BlockAnchor[]
}

/** The text of a heading as its readers see it, without pictures. One that has no other text is named by these. */
function headingText({children}: Token) {
  const textOf = (types: RegExp) =>
    (children ?? []).map(({type, content}) => (types.test(type) ? content : "")).join("")
  const text = textOf(/^(?:workspace_wiki|text|code_inline)$/)
  return text.trim() ? text : textOf(/^image$/)
}

class Sections {
  readonly headings: WikiHeading[] = []
  private readonly open: WikiHeading[] = []

  constructor(private readonly textEnd: number) {}

  add(text: string, {tag, level: depth}: Token, {from, to}: TextPlace) {
    const level = Number(tag[1])
    while (this.open.length && this.open.at(-1)!.level >= level) this.open.pop()!.end = from
    const path = [...this.open.map(heading => heading.text), text]
    const heading = {text, level, from, to, end: this.textEnd, path, isNested: depth > 0}
    this.headings.push(heading)
    this.open.push(heading)
  }
}

/** Raw HTML in which links are none. */
const opensLiteral = /^<(?:code|pre|a|script|style|textarea)\b/i
const closesLiteral = /^<\/(?:code|pre|a|script|style|textarea)\s*>/i

function* linkTokens(inline: Token, wikiEnabled: boolean): Generator<Token> {
  let literals = 0
  for (const child of inline.children ?? []) {
    if (child.type === "html_inline") {
      if (opensLiteral.test(child.content)) literals++
      else if (closesLiteral.test(child.content)) literals = Math.max(0, literals - 1)
    } else if (literals === 0 && (wikiEnabled || child.type !== "workspace_wiki")) yield child
  }
}

class LinkReader {
  readonly links: DocumentLink[] = []

  constructor(
    private readonly lines: LineIndex,
    private readonly sourceFile: string,
  ) {}

  private add(link: Omit<DocumentLink, "sourceFile" | "context">) {
    this.links.push({...link, sourceFile: this.sourceFile, context: this.lines.lineAt(link.from)})
  }

  read(inline: Token, place: TextPlace, wikiEnabled: boolean) {
    const {text} = this.lines
    /** From here on, a link is looked for that isn't where it should be. */
    let next = place.from
    for (const {type, meta, attrs, content} of linkTokens(inline, wikiEnabled)) {
      if (type === "workspace_wiki") {
        const link = meta as unknown as WikiLink
        const expected = place.positionOf(link.from)
        const from = text.startsWith(link.raw, expected) ? expected : text.indexOf(link.raw, next)
        if (from < 0 || from >= place.to) continue
        next = from + link.raw.length
        this.add({...link, kind: "wiki", from, to: next})
      } else if (type === "link_open" || type === "image") {
        const embed = type === "image"
        const path = String(attrs?.find(([name]) => name === (embed ? "src" : "href"))?.[1] ?? "")
        if (!path.startsWith("#") && !isLocalReference(path)) continue
        const own = meta as {from: number; to: number} | null
        const from = own ? place.positionOf(own.from) : place.from
        const to = own ? place.positionOf(own.to) : place.to
        this.add({
          kind: "markdown",
          from,
          to,
          path,
          label: embed ? content : path,
          embed,
          raw: text.slice(from, to),
        })
      }
    }
  }
}

/**
 * Reads the links, headings and named blocks of a text.
 * @param content with line feeds only: positions are those of the normalised text
 * @param sourceFile the path that the links are to carry
 */
export function parseWikiDocument(content: string, sourceFile = "", wikiEnabled = true): WikiDocument {
  const tokens = wikiMarkdownParser.parse(content, {})
  const lines = lineIndex(content)
  const sections = new Sections(content.length)
  const links = new LinkReader(lines, sourceFile)
  let block: readonly [number, number] = [0, 0]
  let cellEnd = 0
  tokens.forEach((token, index) => {
    if (token.map) {
      block = token.map
      cellEnd = 0
    }
    if (token.type !== "inline") return
    const place = textPlace(lines, token.content, block, cellEnd)
    if (!token.map) cellEnd = place.positionOf(token.content.length)
    const opening = tokens[index - 1]
    if (opening?.type === "heading_open") sections.add(headingText(token), opening, place)
    links.read(token, place, wikiEnabled)
  })
  return {content, links: links.links, headings: sections.headings, blocks: blockAnchors(lines, tokens)}
}
