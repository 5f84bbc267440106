import {autoCloseTags, html, htmlCompletionSource, htmlLanguage} from "@codemirror/lang-html"
import {markdown} from "@codemirror/lang-markdown"
import {type LanguageDescription, LanguageSupport} from "@codemirror/language"
import {type MarkdownExtension, Strikethrough} from "@lezer/markdown"
import {formattingDelimiters} from "../../markdown/formatting/delimiters"
import {plainTildesSyntax} from "../../markdown/formatting/plain-tildes"
import {htmlFormattingSyntax} from "../../markdown/formatting/syntax"
import {frontMatterSyntax} from "../../markdown/front-matter/syntax"
import {MathFence} from "../../markdown/math/fence"
import {InlineMath} from "../../markdown/math/inline"
import {isSyntaxEnabled, type SyntaxItem, type SyntaxOptions} from "../../markdown/syntax-options"
import {BareAddress} from "./bare-address"
import {withBlockwiseParsing} from "./blockwise-parsing"
import {withChangedRules} from "./built-in-rules"
import {typeOverClosingTag} from "./closing-tag"
import {EmojiName} from "./emoji"
import {StandaloneHtmlImage} from "./html-image"
import {QzEmptyQuoteBoundary} from "./quote-boundary"
import {Tasks} from "./tasks"
import {withDraftFenceParsing, withFrontMatterParsing} from "./typing-time"
import {WikiTable} from "./wiki-table"

/** What stands within a line. */
function inlineSyntax(options: SyntaxOptions): MarkdownExtension {
  const enabled = (item: SyntaxItem<"extended">) => isSyntaxEnabled(options, "extended", item)
  return [
    enabled("strikethrough") ? Strikethrough : plainTildesSyntax,
    BareAddress,
    enabled("emoji") ? EmojiName : [],
    enabled("math") ? InlineMath : [],
    htmlFormattingSyntax(
      formattingDelimiters(enabled("highlight"), enabled("strikethrough"), enabled("scripts")),
      options.html.enabled,
      enabled("math"),
    ),
  ]
}

const blockRules = [
  "LinkReference",
  "IndentedCode",
  "FencedCode",
  "Blockquote",
  "HorizontalRule",
  "BulletList",
  "OrderedList",
  "ATXHeading",
  "SetextHeading",
  "HTMLBlock",
]

/**
 * HTML within Markdown. The framework's own brings the completions of scripts and style sheets along, which blocks of
 * code in those languages would then offer twice.
 */
const htmlSupport = new LanguageSupport(html({matchClosingTags: false}).language, [
  htmlLanguage.data.of({autocomplete: htmlCompletionSource}),
  typeOverClosingTag,
  autoCloseTags,
])

/** The Markdown of a table's cell, which has no blocks but paragraphs. */
export const cellLanguage = (options: SyntaxOptions): LanguageSupport =>
  markdown({
    extensions: [inlineSyntax(options), {remove: blockRules}],
    addKeymap: false,
    htmlTagLanguage: htmlSupport,
    pasteURLAsLink: false,
    completeHTMLTags: false,
  })

/**
 * The editor's Markdown under a set of syntax options. Works without a view.
 * @param findCodeLanguage finds the language that a fence names; without it, code stays plain text
 */
export function markdownLanguage(
  options: SyntaxOptions,
  findCodeLanguage: (name: string) => LanguageDescription | null = () => null,
): LanguageSupport {
  const enabled = (item: SyntaxItem<"extended">) => isSyntaxEnabled(options, "extended", item)
  const extensions: MarkdownExtension = [
    enabled("tables") ? WikiTable : [],
    enabled("tasks") ? Tasks : [],
    inlineSyntax(options),
    frontMatterSyntax,
    QzEmptyQuoteBoundary,
    options.html.enabled ? StandaloneHtmlImage : [],
    enabled("math") ? MathFence : [],
    {remove: ["SetextHeading", "IndentedCode"]},
  ]
  const support = markdown({
    extensions,
    codeLanguages: findCodeLanguage,
    addKeymap: false,
    htmlTagLanguage: htmlSupport,
    pasteURLAsLink: false,
    completeHTMLTags: options.html.enabled,
  })
  const changed = withChangedRules(support, enabled("footnotes"))
  return withDraftFenceParsing(withFrontMatterParsing(withBlockwiseParsing(changed)))
}
