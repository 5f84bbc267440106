import {type MarkdownConfig, Table} from "@lezer/markdown"
import {wikiLinks} from "../../markdown/wiki/link"

/** Hides the bars inside wiki links, which part no cells. */
function hideWikiBars(text: string): string {
  if (!text.includes("[[")) return text
  let hidden = text
  for (const {from, to} of wikiLinks(text))
    hidden = hidden.slice(0, from) + hidden.slice(from, to).replaceAll("|", "x") + hidden.slice(to)
  return hidden
}

const [rule] = Table.parseBlock!

/** The framework's tables, with wiki links in their cells. */
export const WikiTable: MarkdownConfig = {
  ...Table,
  parseBlock: [
    {
      ...rule!,
      leaf(cx, leaf) {
        const parser = rule!.leaf!(cx, leaf)
        if (!parser) return null
        const {nextLine} = parser
        let isFirst = true
        // Its rule knows the parser by its class, so this has to stay the framework's object.
        parser.nextLine = (cx, line, leaf) => {
          const {content} = leaf
          const {text} = line
          // Only the head is read there; the text of all lines so far would be searched for every further one.
          if (isFirst) leaf.content = hideWikiBars(content)
          isFirst = false
          line.text = hideWikiBars(text)
          try {
            return nextLine.call(parser, cx, line, leaf)
          } finally {
            leaf.content = content
            line.text = text
          }
        }
        return parser
      },
    },
  ],
}
