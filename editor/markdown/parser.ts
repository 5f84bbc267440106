import {linkOutsidePictures} from "./asks-nobody"
import {countsAsOpen, OpenElements} from "./html-nesting"
import {endOf, endsPart, startWithin} from "./html-pieces"
import {MarkdownReader} from "./reader"
import {installRenderers} from "./rendering"
import {isSafeAttribute, sanitizeHtml} from "./sanitize"
import type {SyntaxOptions} from "./syntax-options"
import type {LinkReference, Token} from "./tokens"

/** Makes for a hundredth of a second of work, and as much when it is shown. */
const PIECE_LENGTH = 20_000

/** Renders Markdown to safe HTML under a set of syntax options. Other options need another instance. */
export class MarkdownParser extends MarkdownReader {
  /** @param asksNobody pictures from outside become links, so that showing the text fetches nothing */
  constructor(
    options?: SyntaxOptions,
    private readonly asksNobody = false,
  ) {
    super(options)
    installRenderers(this.md, this.options)
  }

  private safe(html: string): string {
    return this.asksNobody ? linkOutsidePictures(sanitizeHtml(html)) : sanitizeHtml(html)
  }

  /**
   * The HTML of a whole document in pieces for `appendPiece`, so that others get their turn while a long one is made. They
   * end where no element is open that the text's own HTML has begun. Lines stand as they do in the text.
   */
  *htmlPieces(text: string): Generator<string> {
    const reading = this.readInPieces(text)
    let read = reading.next()
    for (; !read.done; read = reading.next()) yield ""
    const {tokens} = read.value
    const environment = {...read.value.environment, keepsLines: true}
    const elements = new OpenElements()
    const open: Token[] = []
    let html = ""
    let start = 0
    for (const [index, token] of tokens.entries()) {
      if (token.nesting > 0) open.push(token)
      else if (token.nesting < 0) open.pop()
      if (open.length && !endsPart(token)) continue
      const part = this.md.renderer.render(tokens.slice(start, index + 1), this.md.options, environment)
      start = index + 1
      elements.read(part)
      html += part
      if (html.length < PIECE_LENGTH || elements.depth > open.filter(countsAsOpen).length) continue
      yield this.safe(html + endOf(open))
      html = startWithin(open)
    }
    yield this.safe(html)
  }

  /** The HTML of a whole document. */
  html(text: string): string {
    const {tokens, environment} = this.last?.text === text ? this.last : this.parseAfresh(text)
    return this.safe(this.md.renderer.render(tokens, this.md.options, environment))
  }

  /**
   * The HTML of a text as inline Markdown: no paragraph around it, no blocks in it.
   * @param document the text whose link references and footnotes it uses
   * @param references used instead of the document's
   */
  inline(text: string, document?: string, references?: Record<string, LinkReference>): string {
    const environment = document === undefined ? {} : this.read(document).environment
    return this.safe(this.md.renderInline(text, references ? {references} : environment))
  }

  /** The address of the first image of a snippet, if it is safe. */
  imageSource(snippet: string, references?: Record<string, LinkReference>): string | undefined {
    const image = this.#inlineTokens(snippet, references).find(token => token.type === "image")
    const source = String(image?.attrGet("src") ?? "").trim()
    return source && isSafeAttribute("img", "src", source) ? source : undefined
  }

  /** Address and text of the first link of a snippet, if the address is safe. */
  inlineLink(
    snippet: string,
    references?: Record<string, LinkReference>,
  ): {href: string; text: string} | undefined {
    const tokens = this.#inlineTokens(snippet, references)
    const start = tokens.findIndex(token => token.type === "link_open")
    const href = String(tokens[start]?.attrGet("href") ?? "")
    if (!href || !isSafeAttribute("a", "href", href)) return
    const end = tokens.findIndex((token, index) => index > start && token.type === "link_close")
    const text = tokens
      .slice(start + 1, end)
      .map(token =>
        token.type === "softbreak"
          ? "\n"
          : ["text", "code_inline", "emoji"].includes(token.type)
            ? token.content
            : "",
      )
    return {href, text: text.join("")}
  }

  #inlineTokens(snippet: string, references?: Record<string, LinkReference>) {
    return this.md.parseInline(snippet, references ? {references} : {})[0]?.children ?? []
  }
}
