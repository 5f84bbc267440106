/*
 * Adds and replaces render rules on a tokenizer's renderer, so that the dialect's tokens become
 * HTML strings. Small builders turn one token into markup, and `one` adapts them to the renderer's
 * call with a token list and an index. Rules for paragraphs, breaks and headings need the
 * neighbouring tokens or the environment and take the full call instead. HTML found in the text is
 * passed on or shown escaped, as the options say for its tag.
 */
import type {RendererRule} from "markdown-it"
import {escapeHtmlText} from "./escape-html"
import {renderFrontMatterProperties} from "./front-matter/card"
import {headingSlug} from "./heading-slug"
import {renderMathBlock, typesetMath} from "./math/render"
import {isGenerated} from "./rules/html-token"
import {lineIndent} from "./rules/line-indents"
import {isInlineHtmlTagAllowed, isSyntaxEnabled, type SyntaxOptions} from "./syntax-options"
import type {MarkdownEnvironment, Token, Tokenizer} from "./tokens"
import type {WikiLink} from "./wiki/link"
import {wikiHref} from "./wiki/target"

/**
 * Only undefined drops the attribute. A width of 0 is still written, as width="0", with the blank
 * that separates it from what stands before.
 */
const attribute = (name: string, value: string | number | undefined) =>
  value === undefined ? "" : ` ${name}="${escapeHtmlText(String(value))}"`

function wikiLink({meta}: Token): string {
  const {path, label, embed, width, height} = meta as unknown as WikiLink
  return [
    `<a class="qz-wiki-link${embed ? " qz-wiki-embedded-link" : ""}" data-qz-wiki="true"`,
    attribute("data-wiki-path", path),
    attribute("data-wiki-width", width),
    attribute("data-wiki-height", height),
    attribute("href", wikiHref(path)),
    `>${escapeHtmlText(label)}</a>`,
  ].join("")
}

function footnoteReference({meta}: Token): string {
  const label = escapeHtmlText(String(meta?.label))
  return (
    `<sup class="pm-footnote" data-qz-footnote="true" data-tag="^${label}">` +
    `<a class="pm-footnote-content" href="#def-^${label}"><span style="color:blue">${label}</span></a></sup>`
  )
}

/**
 * The blanks behind the colon, which the footnote rule kept in `meta.space`, follow the marker
 * outside its span.
 */
const footnotePrefix = ({content, meta}: Token) =>
  `<span class="qz-footnote-definition-marker">${escapeHtmlText(content)}</span>${meta?.space ?? ""}`

const frontMatterCard = ({content}: Token) =>
  `<section class="qz-front-matter-card"><div class="qz-front-matter-header"><strong>YAML 文档属性</strong></div>` +
  `<div class="qz-front-matter-body">${renderFrontMatterProperties(content)}</div></section>\n`

/** Blanks that a browser keeps. */
const indent = (token: Token, environment: MarkdownEnvironment | undefined) =>
  environment?.keepsLines ? "\u00a0".repeat(lineIndent(token)) : ""

/**
 * Takes the name of an opening or a closing tag, so "</b>" gives "b" as "<b>" does. A comment
 * without a tag in it gives an empty name.
 */
const firstTag = (html: string) => /<\/?([a-z][\w:-]*)/i.exec(html)?.[1] ?? ""

/** Tells the tokenizer's renderer how the dialect's own tokens look, and which HTML of the text may act as such. */
export function installRenderers(md: Tokenizer, options: SyntaxOptions) {
  const {rules} = md.renderer
  const one =
    (render: (token: Token) => string): RendererRule =>
    (tokens, index) =>
      render(tokens[index]!)
  // Generated tokens pass before the options are asked, since they come from a rule and not from
  // the text.
  const isAllowed = (token: Token) =>
    isGenerated(token) || isInlineHtmlTagAllowed(options, firstTag(token.content))

  rules.front_matter = one(frontMatterCard)
  rules.qz_footnote_reference = one(footnoteReference)
  rules.qz_footnote_definition_prefix = one(footnotePrefix)
  rules.qz_math_inline = one(({content}) => typesetMath(content, false))
  rules.qz_math_block = one(({content}) => renderMathBlock(content))
  // The inline rule for wiki links is installed whatever the options say, so such tokens also
  // arrive with the syntax off. They then show their source as text.
  rules.qz_wiki = isSyntaxEnabled(options, "extended", "wiki_links")
    ? one(wikiLink)
    : one(({meta}) => escapeHtmlText(String(meta?.raw)))

  rules.paragraph_open = (tokens, index, settings, environment, renderer) => {
    const token = tokens[index]!
    const start = renderer.renderToken(tokens, index, settings) + indent(token, environment)
    const isOnNextLine = environment?.["keepsLines"] && token.meta?.isOnNextLine
    // Footnote definitions carry this flag and a class, which the replacement needs:
    // class="qz-footnote-definition" becomes class="qz-next-line qz-footnote-definition".
    return isOnNextLine ? start.replace('class="', 'class="qz-next-line ') : start
  }
  for (const name of ["softbreak", "hardbreak"]) {
    // The rule in place is kept and called first, so the blanks land behind the break, at the
    // start of the new line.
    const render = rules[name]!
    rules[name] = (tokens, index, settings, environment, renderer) =>
      render(tokens, index, settings, environment, renderer) + indent(tokens[index]!, environment)
  }

  rules.html_inline = one(token => (isAllowed(token) ? token.content : escapeHtmlText(token.content)))
  rules.html_block = one(token =>
    isAllowed(token) ? token.content : `<pre>${escapeHtmlText(token.content)}</pre>\n`,
  )
  rules.heading_open = (tokens, index, settings, _environment, renderer) => {
    // The token behind a heading's opening is its inline token, whose content is the Markdown
    // source. The id has to be set before renderToken, which writes the attributes out.
    tokens[index]!.attrSet("id", headingSlug(tokens[index + 1]!.content))
    return renderer.renderToken(tokens, index, settings)
  }
}
