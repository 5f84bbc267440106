import type {Text} from "@codemirror/state"

/** Lines that show how a file is indented. */
const SAMPLE = 500

/** What one step of indentation is in a text: a tab, or the smallest number of blanks that its lines begin with. */
export function indentationOf(doc: Text): string {
  let width = Number.POSITIVE_INFINITY
  let tabs = 0
  let blanks = 0
  for (const line of doc.iterLines(1, Math.min(SAMPLE, doc.lines) + 1)) {
    const indentation = /^(?:\t|( {2,8})(?=\S))/.exec(line)
    if (!indentation) continue
    if (indentation[1] === undefined) tabs++
    else {
      blanks++
      width = Math.min(width, indentation[1].length)
    }
  }
  if (tabs > blanks) return "\t"
  return " ".repeat(blanks ? width : 2)
}
