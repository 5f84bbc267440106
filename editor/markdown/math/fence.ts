import type {Element, Line, MarkdownConfig} from "@lezer/markdown"
import {continuesContainers} from "../open-containers"

const marks = "$$"

/**
 * Whether a text, from its "$$" on, begins display math. A formula that ends on its line with words behind it is part of
 * a sentence: as a block it would go on to the next formula.
 */
export const opensMath = (line: string) =>
  line.startsWith(marks) && (!line.includes(marks, marks.length) || line.trimEnd().endsWith(marks))

const startsMath = (line: Line) => line.indent < line.baseIndent + 4 && opensMath(line.text.slice(line.pos))

/** Display math between "$$" marks. It reads as fenced code whose text begins with "$$". */
export const MathFence: MarkdownConfig = {
  parseBlock: [
    {
      name: "MathFence",
      before: "FencedCode",
      parse(cx, line) {
        if (!startsMath(line)) return false
        const from = cx.lineStart + line.pos
        const children: Element[] = [cx.elt("CodeMark", from, from + 2)]

        /** Adds a line's formula and answers whether the closing mark ended it. */
        const addFormula = (start: number, end: number) => {
          const text = line.text.slice(start, end)
          const content = text.trimEnd()
          const closed = content.endsWith(marks)
          const to = closed ? start + content.length - 2 : end
          if (start < to) children.push(cx.elt("CodeText", cx.lineStart + start, cx.lineStart + to))
          if (closed) children.push(cx.elt("CodeMark", cx.lineStart + to, cx.lineStart + to + 2))
          return closed
        }

        if (addFormula(line.pos + 2, line.text.length)) cx.nextLine()
        else
          while (cx.nextLine() && continuesContainers(cx, line)) {
            children.push(...line.markers)
            if (addFormula(line.basePos, line.text.trimEnd().length)) {
              cx.nextLine()
              break
            }
          }
        cx.addElement(cx.elt("FencedCode", from, cx.prevLineEnd(), children))
        return true
      },
      endLeaf: (_cx, line) => startsMath(line),
    },
  ],
}
