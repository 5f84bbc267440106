import {MarkdownParser} from "../markdown/parser"
import {normalizeSyntaxOptions} from "../markdown/syntax-options"
import {previewRules} from "./rules"

let shared: MarkdownParser | undefined

/** The parser of previews outside an editor: raw HTML is off, all other syntax is on. */
export function previewParser(): MarkdownParser {
  if (!shared) {
    shared = new MarkdownParser(normalizeSyntaxOptions({html: {enabled: false}}))
    previewRules(shared.md)
  }
  return shared
}

/**
 * Renders Markdown for plugins and other hosts outside an editor. Local links and pictures carry their path in
 * `data-qz-local-path`: the caller resolves them.
 */
export const renderQzMarkdownPreview = (markdown: string): string => previewParser().html(markdown)
