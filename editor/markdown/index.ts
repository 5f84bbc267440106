export {encodeAddress} from "./address"
export type {MarkdownBlock, MarkdownBlockType} from "./blocks"
export {escapeHtmlText} from "./escape-html"
export type {FootnoteDefinition} from "./footnotes"
export {type FrontMatterRange, frontMatterRange, isClosingLine, isOpeningLine} from "./front-matter/range"
export {headingSlug} from "./heading-slug"
export {MarkdownParser} from "./parser"
export {MarkdownReader} from "./reader"
export {isSafeAttribute, sanitizeHtml} from "./sanitize"
export * from "./syntax-options"
export type {LinkReference, MarkdownEnvironment, Token, Tokenizer} from "./tokenizer"
export {
  isEscapedAt,
  isWikiLinkStart,
  unescapeWikiText,
  type WikiLink,
  wikiLinkAt,
  wikiLinks,
} from "./wiki/link"
export {normalizeWikiPath, serializeWikiLink, wikiHref, wikiTargetPath} from "./wiki/target"
