import type {SyntaxNode} from "@lezer/common"
import {outward} from "../../../syntax"
import {InlineHtmlWidget} from "../../widgets/inline-html"
import type {InlinePass} from "./pass"

/** More formulas than anybody has on the screen: drawing thousands would hold up the window for seconds. */
const mostFormulas = 500

/** A formula between dollar signs. In the text of a link, and over a line's end, it stays source. */
export function decorateFormula(pass: InlinePass, node: SyntaxNode) {
  if ([...outward(node)].some(({name}) => name === "Link")) return
  const {from, to} = node
  const {editor, list, tests} = pass
  const source = pass.text(node)
  if (
    tests.caretAt(from, to) ||
    pass.isShown(from, to) ||
    pass.formulas >= mostFormulas ||
    source.includes("\n")
  )
    return list.mark(from, to, {
      class: "qz-inline-math-source qz-source-marker",
      attributes: {"data-math-from": String(from), "data-math-to": String(to)},
    })
  pass.formulas++
  list.replace({
    from,
    to,
    widget: new InlineHtmlWidget(editor, source, to - from, {markdown: true, math: true}),
  })
  list.glue(from, to)
}
