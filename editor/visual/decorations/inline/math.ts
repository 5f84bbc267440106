import {findInlineMath} from "../../../syntax"
import {InlineHtmlWidget} from "../../widgets/inline-html"
import {overlapping} from "../overlapping"
import type {InlinePass} from "./pass"

/** More formulas than anybody has on the screen: drawing thousands would hold up the window for seconds. */
const mostFormulas = 500

/** Formulas between dollar signs. */
export function decorateInlineMath(pass: InlinePass) {
  if (!pass.enabled("math")) return
  const {editor, list, tests} = pass
  let drawn = 0
  for (const line of pass.lines) {
    if (!line.text.includes("$")) continue
    const formulas = findInlineMath(line.text)
    const literals = formulas.length ? pass.literalsOn(line) : []
    for (const formula of formulas) {
      const from = line.from + formula.from
      const to = line.from + formula.to
      if (pass.isCovered(from, to) || pass.isClaimed(from, to)) continue
      if (overlapping(literals, from, from + 1).length) continue
      pass.claimed.add({from, to})
      if (tests.caretAt(from, to) || pass.isShown(from, to) || drawn >= mostFormulas)
        list.mark(from, to, {
          class: "qz-inline-math-source qz-source-marker",
          attributes: {"data-math-from": String(from), "data-math-to": String(to)},
        })
      else {
        drawn++
        const source = line.text.slice(formula.from, formula.to)
        list.replace({
          from,
          to,
          widget: new InlineHtmlWidget(editor, source, to - from, {markdown: true, math: true}),
        })
      }
    }
  }
}
