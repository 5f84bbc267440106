import type {Language} from "@codemirror/language"
import type {SyntaxNode} from "@lezer/common"

/** Nodes whose signs are no text. */
const marks =
  /(?:Mark|Marker|Delimiter|Comment|CommentBlock)$|^(?:Escape|Entity|Emoji|HTMLTag|HTMLBlock|HorizontalRule|InlineMath|LinkLabel|FrontMatter)$/

/** Whether an address stands in the text, where it is read as it is: backslashes would belong to it. */
const isBareAddress = ({name, parent, prevSibling}: SyntaxNode, markdown: string) =>
  name === "URL" &&
  !/^(?:Autolink|LinkReference)$/.test(parent!.name) &&
  !(prevSibling?.name === "LinkMark" && markdown[prevSibling.from] === "(")

function withoutEscapesInAddresses({parser}: Language, markdown: string): string {
  let text = ""
  let end = 0
  parser.parse(markdown).iterate({
    enter({node}) {
      if (!isBareAddress(node, markdown)) return
      // Signs that end an address are no part of it, but the backslash is.
      const to = markdown[node.to - 1] === "\\" ? node.to + 1 : node.to
      text +=
        markdown.slice(end, node.from) + markdown.slice(node.from, to).replace(/\\([!-/:-@[-`{}~])/g, "$1")
      end = to
    },
  })
  return text + markdown.slice(end)
}

/** A bar is only escaped in tables, and none is one before that. A backtick in one cell might end code with one in another. */
function isNeededInTable({from, parent}: SyntaxNode, markdown: string): boolean {
  const sign = markdown[from + 1]
  if (sign !== "`") return sign === "|"
  for (let node = parent; node; node = node.parent) if (node.name === "TableCell") return true
  return false
}

/** Markdown without the backslashes in front of signs that are text anyway. */
export function withoutNeedlessEscapes(dialect: Language, source: string): string {
  const {parser} = dialect
  const markdown = withoutEscapesInAddresses(dialect, source)
  let escapes: number[] = []
  parser.parse(markdown).iterate({
    enter({name, from, node}) {
      if (name === "Escape" && !isNeededInTable(node, markdown)) escapes.push(from)
    },
  })
  while (true) {
    // Without all that are still in question, the text shows which of them are needed.
    const positions = escapes.map((at, index) => at - index)
    let text = ""
    let end = 0
    for (const at of escapes) {
      text += markdown.slice(end, at)
      end = at + 1
    }
    text += markdown.slice(end)
    const needed = new Set<number>()
    let index = 0
    parser.parse(text).iterate({
      enter({name, from, to}) {
        if (!marks.test(name)) return
        while (index < positions.length && positions[index]! < from) index++
        // A single bracket would end the text of a link that it comes to.
        const end = /^(?:TaskMarker|LinkLabel)$/.test(name) ? to : Math.min(to, (positions[index] ?? to) + 1)
        while (positions[index]! < end) needed.add(escapes[index++]!)
      },
    })
    if (!needed.size) return text
    escapes = escapes.filter(at => !needed.has(at))
  }
}
