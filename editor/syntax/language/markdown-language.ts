import {markdown} from "@codemirror/lang-markdown"
import {LanguageDescription, type LanguageSupport} from "@codemirror/language"
import {
  Autolink,
  Emoji,
  type MarkdownExtension,
  Strikethrough,
  Subscript,
  Superscript,
  TaskList,
} from "@lezer/markdown"
import {formattingDelimiters} from "../../markdown/formatting/delimiters"
import {htmlFormattingSyntax} from "../../markdown/formatting/syntax"
import {frontMatterSyntax} from "../../markdown/front-matter/syntax"
import {MathFence} from "../../markdown/math/fence"
import {isSyntaxEnabled, type SyntaxItem, type SyntaxOptions} from "../../markdown/syntax-options"
import {withBlockwiseParsing} from "./blockwise-parsing"
import {withChangedRules} from "./built-in-rules"
import {StandaloneHtmlImage} from "./html-image"
import {QzEmptyQuoteBoundary} from "./quote-boundary"
import {withDraftFenceParsing, withFrontMatterParsing} from "./typing-time"
import {WikiTable} from "./wiki-table"

/**
 * The editor's Markdown under a set of syntax options. Works without a view.
 * @param codeLanguages the languages of fenced code; without them it stays plain text
 */
export function markdownLanguage(
  options: SyntaxOptions,
  codeLanguages: readonly LanguageDescription[] = [],
): LanguageSupport {
  const enabled = (item: SyntaxItem<"extended">) => isSyntaxEnabled(options, "extended", item)
  const extensions: MarkdownExtension = [
    enabled("tables") ? WikiTable : [],
    enabled("tasks") ? TaskList : [],
    enabled("strikethrough") ? Strikethrough : [],
    Autolink,
    frontMatterSyntax,
    QzEmptyQuoteBoundary,
    options.html.enabled ? StandaloneHtmlImage : [],
    enabled("math") ? MathFence : [],
    enabled("scripts") ? [Subscript, Superscript] : [],
    enabled("emoji") ? Emoji : [],
    htmlFormattingSyntax(
      formattingDelimiters(enabled("highlight"), enabled("strikethrough"), enabled("scripts")),
      options.html.enabled,
    ),
    {remove: ["SetextHeading", "IndentedCode"]},
  ]
  const support = markdown({
    extensions,
    // By exact names: the usual search would take "text" for a kind of "tex".
    codeLanguages: info => LanguageDescription.matchLanguageName(codeLanguages, info, false),
    addKeymap: false,
    pasteURLAsLink: false,
    completeHTMLTags: options.html.enabled,
  })
  return withDraftFenceParsing(withFrontMatterParsing(withBlockwiseParsing(withChangedRules(support))))
}
