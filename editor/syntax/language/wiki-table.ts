import {
  type BlockContext,
  type LeafBlock,
  type LeafBlockParser,
  type Line,
  type MarkdownConfig,
  Table,
} from "@lezer/markdown"
import {continuesContainers} from "../../markdown/open-containers"
import {wikiLinks} from "../../markdown/wiki/link"
import {isDeep, startsItem} from "./line-starts"

/** The framework's parser of one table, or of a paragraph that turned out to be none. */
interface TableParser extends LeafBlockParser {
  /** Nothing until the second line was read; false when that makes no table. */
  rows: unknown[] | false | null
}

/** Hides the bars inside wiki links, which part no cells. */
function hideWikiBars(text: string): string {
  if (!text.includes("[[")) return text
  let hidden = text
  for (const {from, to} of wikiLinks(text))
    hidden = hidden.slice(0, from) + hidden.slice(from, to).replaceAll("|", "x") + hidden.slice(to)
  return hidden
}

/** Reads a line as one in which wiki links have no bars. */
function withoutWikiBars<Answer>(line: Line, read: () => Answer): Answer {
  const {text} = line
  line.text = hideWikiBars(text)
  try {
    return read()
  } finally {
    line.text = text
  }
}

const delimiters = /^[ \t|:-]+$/

/** Whether a line can't be a row: text further in or outside, and any list. */
const endsTable = (cx: BlockContext, line: Line) =>
  !continuesContainers(cx, line) || isDeep(line) || startsItem(line)

const [rule] = Table.parseBlock!

/** Has the framework's parser read the lines of a table as the renderer does. */
function readAsRendered(parser: TableParser) {
  const {nextLine} = parser
  // Its rule knows the parser by its class, so this has to stay the framework's object.
  parser.nextLine = (cx, line, leaf) => {
    if (parser.rows === null) {
      if (!continuesContainers(cx, line)) parser.rows = false
      // Only the head is read there; the text of all lines so far would be searched for every further one.
      const {content} = leaf
      leaf.content = hideWikiBars(content)
      withoutWikiBars(line, () => nextLine.call(parser, cx, line, leaf))
      leaf.content = content
      return false
    }
    if (parser.rows && endsTable(cx, line)) return parser.finish(cx, leaf)
    return withoutWikiBars(line, () => nextLine.call(parser, cx, line, leaf))
  }
  return parser
}

/** Whether a line within a paragraph is the head of a table, which ends the paragraph. */
function startsTable(cx: BlockContext, line: Line, leaf: LeafBlock): boolean {
  const parser = leaf.parsers.find((each): each is TableParser => "rows" in each)
  if (parser?.rows || !continuesContainers(cx, line)) return false
  if (parser?.rows === null && delimiters.test(line.text.slice(line.pos))) return false
  const text = Object.assign(Object.create(leaf) as LeafBlock, {parsers: []})
  return withoutWikiBars(line, () => rule!.endLeaf!(cx, line, text))
}

/** The framework's tables, with wiki links in their cells, and ending where those of the renderer do. */
export const WikiTable: MarkdownConfig = {
  ...Table,
  parseBlock: [
    {
      ...rule!,
      leaf(cx, leaf) {
        const parser = rule!.leaf!(cx, leaf)
        return parser && readAsRendered(parser as TableParser)
      },
      endLeaf: startsTable,
    },
  ],
}
