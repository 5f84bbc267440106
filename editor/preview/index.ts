import type {MarkdownPreviewOptions} from "../../packages/plugin-core"
import {MarkdownParser} from "../markdown/parser"
import {normalizeSyntaxOptions} from "../markdown/syntax-options"
import {previewRules} from "./rules"

const parsers = new Map<boolean, MarkdownParser>()

/** The parser of previews outside an editor: raw HTML is off, all other syntax is on. */
function previewParser(asksNobody = false): MarkdownParser {
  let parser = parsers.get(asksNobody)
  if (!parser) {
    parser = new MarkdownParser(normalizeSyntaxOptions({html: {enabled: false}}), asksNobody)
    previewRules(parser.md)
    parsers.set(asksNobody, parser)
  }
  return parser
}

/**
 * Renders Markdown for plugins and other hosts outside an editor. Local links and pictures carry their path in
 * `data-qz-local-path`: the caller resolves them.
 */
export const renderQzMarkdownPreview = (
  markdown: string,
  {asksNobody}: MarkdownPreviewOptions = {},
): string => previewParser(asksNobody).html(markdown)
