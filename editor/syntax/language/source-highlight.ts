/*
 * Gives the highlight tags of Markdown their colours from CSS custom properties, with a built-in
 * value behind each chain. The scope ties the style to trees whose language data is Markdown's, so
 * nested grammars don't take it up.
 */
import {markdownLanguage} from "@codemirror/lang-markdown"
import {HighlightStyle} from "@codemirror/language"
import {tags} from "@lezer/highlight"

/**
 * Folds from the right without a start value: the last argument goes in as it stands, the others
 * as property names. So ("--a", "--b", "red") gives var(--a,var(--b,red)).
 */
const color = (...names: string[]) => names.reduceRight((fallback, name) => `var(${name},${fallback})`)

/**
 * Already a complete value, so it has to be the last argument of `color`.
 */
const link = "var(--qz-link-color,#0969da)"

/** Colours of Markdown syntax in the source mode. Code in fences keeps its own. */
export const sourceHighlightStyle = HighlightStyle.define(
  [
    {
      tag: tags.heading,
      color: color("--qz-source-heading-color", "--qz-heading-color", link),
      fontWeight: "600",
    },
    {
      tag: [tags.processingInstruction, tags.contentSeparator, tags.atom],
      color: color("--qz-source-marker-color", link),
    },
    {tag: [tags.link, tags.url], color: color("--qz-source-link-color", link), textDecoration: "underline"},
    {
      tag: [tags.monospace, tags.labelName, tags.string],
      color: color("--qz-source-code-color", "--qz-code-color", "var(--qz-fg)"),
    },
    {tag: tags.strong, color: color("--qz-source-emphasis-color", "var(--qz-fg)"), fontWeight: "700"},
    {tag: tags.emphasis, color: color("--qz-source-emphasis-color", "var(--qz-fg)"), fontStyle: "italic"},
    {tag: tags.strikethrough, textDecoration: "line-through"},
    {tag: tags.quote, color: color("--qz-source-quote-color", "--qz-blockquote-color", "var(--qz-muted)")},
    {tag: tags.comment, color: color("--qz-source-comment-color", "var(--qz-muted)"), fontStyle: "italic"},
  ],
  {scope: markdownLanguage},
)
