import type {Language} from "@codemirror/language"

/** Nodes whose signs are no text. */
const marks =
  /(?:Mark|Marker|Delimiter|Comment|CommentBlock)$|^(?:Escape|Entity|Emoji|HTMLTag|HTMLBlock|HorizontalRule|InlineMath|LinkLabel|FrontMatter)$/

/** Markdown without the backslashes in front of signs that are text anyway. */
export function withoutNeedlessEscapes({parser}: Language, markdown: string): string {
  let escapes: number[] = []
  parser.parse(markdown).iterate({
    enter({name, from}) {
      if (name === "Escape") escapes.push(from)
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
