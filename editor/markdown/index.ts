export {encodeAddress} from "./address"
export type {MarkdownBlock, MarkdownBlockType} from "./blocks"
export {escapeHtmlText} from "./escape-html"
export type {FootnoteDefinition} from "./footnotes"
export {formattingDelimiters} from "./formatting/delimiters"
export {htmlFormattingSyntax} from "./formatting/syntax"
export {renderFrontMatterProperties} from "./front-matter/card"
export {editFrontMatterProperty, type FrontMatterEdit} from "./front-matter/edit"
export {type FrontMatterRange, frontMatterRange, isClosingLine, isOpeningLine} from "./front-matter/range"
export {frontMatterSyntax, scanFrontMatterInput} from "./front-matter/syntax"
export {formatStructuredValue, frontMatterValueText} from "./front-matter/text"
export {type FrontMatterValue, parseFrontMatter} from "./front-matter/yaml"
export {headingSlug} from "./heading-slug"
export {findHtmlElementEnd, isStandaloneHtmlImage, readHtmlTag, skipCodeSpan} from "./html-tags"
export {renderMathBlock, typesetMath} from "./math/render"
export {MarkdownParser} from "./parser"
export {MarkdownReader} from "./reader"
export {isHashOnlyLine} from "./rules/heading"
export {isSafeAttribute, sanitizeDrawing, sanitizeHtml} from "./sanitize"
export * from "./syntax-options"
export {renderTocHtml, type TocEntry} from "./toc"
export type {LinkReference, MarkdownEnvironment, Token, Tokenizer} from "./tokens"
export {
  isEscapedAt,
  isWikiLinkStart,
  unescapeWikiText,
  type WikiLink,
  wikiLinkAt,
  wikiLinks,
} from "./wiki/link"
export {normalizeWikiPath, serializeWikiLink, wikiHref, wikiTargetPath} from "./wiki/target"
