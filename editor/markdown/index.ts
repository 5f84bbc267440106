export {askingNobody} from "./asks-nobody"
export {fenceLanguage, type MarkdownBlock} from "./blocks"
export {type DiagramLanguage, diagrams} from "./diagrams"
export {escapeHtmlText} from "./escape-html"
export type {FootnoteDefinition} from "./footnotes"
export {formattingDelimiters} from "./formatting/delimiters"
export {htmlFormattingSyntax} from "./formatting/syntax"
export {renderFrontMatterProperties} from "./front-matter/card"
export {editFrontMatterProperty} from "./front-matter/edit"
export {frontMatterRange} from "./front-matter/range"
export {frontMatterSyntax, scanFrontMatterInput} from "./front-matter/syntax"
export {formatStructuredValue, frontMatterValueText} from "./front-matter/text"
export {parseFrontMatter} from "./front-matter/yaml"
export {headingSlug} from "./heading-slug"
export {
  findHtmlElementEnd,
  htmlElementEnds,
  isStandaloneHtmlImage,
  readHtmlTag,
  skipCodeSpan,
  tagsWithoutText,
} from "./html-tags"
export {countEquations} from "./math/equation-numbers"
export {typesetMath, typesetMathBlock} from "./math/render"
export {MarkdownParser} from "./parser"
export {isHashOnlyLine} from "./rules/heading"
export {sanitizeDrawing, sanitizeHtml} from "./sanitize"
export * from "./syntax-options"
export {isTocMarker, renderTocHtml, type TocEntry} from "./toc"
export type {LinkReference} from "./tokens"
export {resolveWikiAnchor} from "./wiki/anchors"
export {parseWikiDocument, type WikiDocument} from "./wiki/document"
export {
  isEscapedAt,
  isWikiLinkStart,
  unescapeWikiText,
  type WikiLink,
  wikiLinkAt,
  wikiLinks,
  withoutAlias,
} from "./wiki/link"
export {normalizeWikiPath, serializeWikiLink, wikiHref, wikiTargetPath} from "./wiki/target"
