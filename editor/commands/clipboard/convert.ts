import {type Language, language} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import {withLineFeeds} from "../../../packages/core"
import {convertHtmlToMarkdown, isSemanticSourceElement} from "../../markdown/html-to-markdown"
import {isList} from "../../syntax"
import {withoutNeedlessEscapes} from "./escapes"
import {extractHtmlFragment, inertHtml, parseContent} from "./fragment"
import {laidOutText} from "./laid-out-text"
import {tidyHtml} from "./tidy-html"

const normalise = (text: string) =>
  withLineFeeds(text)
    .split("\n")
    .map(line => line.replace(/[ \t\u00a0]+/g, " ").trimEnd())
    .join("\n")
    .replace(/\n$/, "")

/** The plain text beside pasted HTML, when the HTML says nothing more than that text. */
function plainTextOfSimpleHtml(content: DocumentFragment, plain: string | undefined): string | undefined {
  const elements = [...content.querySelectorAll("*")]
  if (plain === undefined || !elements.length) return
  const only = content.childElementCount === 1 ? content.firstElementChild : null
  const paragraph = only?.nodeName === "P" ? only : undefined
  const isSimple = (element: Element) =>
    element === paragraph ||
    (/^(?:DIV|SPAN|FONT|BR)$/.test(element.nodeName) &&
      (element.getAttribute("md-inline") ?? "plain") === "plain" &&
      !isSemanticSourceElement(element))
  if (!elements.every(isSimple)) return
  const compared = (text: string) => (paragraph ? normalise(text).replace(/^ /, "") : normalise(text))
  return compared(laidOutText(content)) === compared(plain) ? withLineFeeds(plain) : undefined
}

interface ClipboardText {
  /** Markdown. */
  value: string
  /** Whether it says more than the plain text. */
  rich: boolean
}

const withoutLeadingBlankLines = (text: string) => text.replace(/^(?:[ \t]*\n)+/, "")

/** Puts nested lists directly below their item's text: an empty line there would set all items apart. */
function withTightLists({parser}: Language, markdown: string): string {
  let result = ""
  let position = 0
  parser.parse(markdown).iterate({
    enter({node}) {
      const above = node.prevSibling
      const isText = above?.name === "Paragraph" || above?.name === "Task"
      if (!isList(node) || !isText || node.parent?.name !== "ListItem") return
      const gap = /^\n\s*\n(?=[ \t]*$)/.exec(markdown.slice(above.to, node.from))
      if (!gap) return
      result += `${markdown.slice(position, above.to)}\n`
      position = above.to + gap[0].length
    },
  })
  return result + markdown.slice(position)
}

/**
 * Turns clipboard HTML into Markdown that shows what the page showed: signs that were text there stay text. Text without
 * any formatting counts as typed, since people copy Markdown from pages, too.
 */
export function clipboardHtmlToMarkdown(state: EditorState, html: string, plain?: string): ClipboardText {
  const dialect = state.facet(language)!
  const content = parseContent(extractHtmlFragment(html))
  const text = plainTextOfSimpleHtml(content, plain)
  if (text !== undefined) return {value: text, rich: false}
  tidyHtml(content, plain)
  const markdown = withTightLists(dialect, convertHtmlToMarkdown(inertHtml(content)))
  const value = withoutNeedlessEscapes(
    dialect,
    plain && !/^[ \t]*\r?\n/.test(plain) ? withoutLeadingBlankLines(markdown) : markdown,
  )
  return value ? {value, rich: true} : {value: plain ?? "", rich: false}
}
