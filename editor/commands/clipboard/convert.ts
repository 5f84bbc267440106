import {markdownLanguage} from "@codemirror/lang-markdown"
import {convertHtmlToMarkdown} from "../../markdown/html-to-markdown"
import {isList} from "../../syntax"
import {extractHtmlFragment, inertHtml, parseContent} from "./fragment"
import type {PastedFormatting} from "./insert"
import {plainTextOfSimpleHtml} from "./plain-html"
import {tidyHtml} from "./tidy-html"

export type ClipboardHtmlResult =
  | {value: string; rich: false}
  | {
      value: string
      rich: true
      formatting?: PastedFormatting
      /** The same text with its special characters escaped. */
      renderMarkdown?(): string
    }

const withoutLeadingBlankLines = (text: string) => text.replace(/^(?:[ \t]*\n)+/, "")

/** Puts nested lists directly below their item's text: an empty line there would set all items apart. */
function withTightLists(markdown: string): string {
  let result = ""
  let position = 0
  markdownLanguage.parser.parse(markdown).iterate({
    enter({node}) {
      const above = node.prevSibling
      if (!isList(node) || above?.name !== "Paragraph" || node.parent?.name !== "ListItem") return
      const gap = /^\n\s*\n(?=[ \t]*$)/.exec(markdown.slice(above.to, node.from))
      if (!gap) return
      result += `${markdown.slice(position, above.to)}\n`
      position = above.to + gap[0].length
    },
  })
  return result + markdown.slice(position)
}

/** Turns clipboard HTML into Markdown, or into plain text when it holds nothing more. */
export function clipboardHtmlToMarkdown(html: string, plain?: string): ClipboardHtmlResult {
  const content = parseContent(extractHtmlFragment(html))
  const text = plainTextOfSimpleHtml(content, plain)
  if (text !== undefined) return {value: text, rich: false}
  tidyHtml(content)
  const formatting = {
    inline: content.querySelector("b, strong, i, em") !== null,
    list: content.querySelector("ol, ul") !== null,
  }
  const fragment = inertHtml(content)
  const convert = (escapeText: boolean) => {
    const markdown = withTightLists(convertHtmlToMarkdown(fragment, {escapeText}))
    return plain && !/^[ \t]*\r?\n/.test(plain) ? withoutLeadingBlankLines(markdown) : markdown
  }
  const value = convert(false)
  if (!value) return {value: plain ?? "", rich: false}
  return {value, rich: true, formatting, renderMarkdown: () => convert(true)}
}
