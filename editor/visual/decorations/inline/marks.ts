/*
 * Decides whether the marks of Markdown constructs show as source, give way to a widget or hide.
 * List, quote and heading marks have their own rules; the others follow their parent node and show
 * while it is revealed or in source.
 */
import type {SyntaxNode} from "@lezer/common"
import {ListMarkWidget} from "../../widgets/text"
import type {InlinePass} from "./pass"

const bullets = ["•", "◦", "▪"]

const blanksAfter = ({state}: InlinePass, position: number) => {
  const line = state.doc.lineAt(position)
  return /^[ \t]*/.exec(line.text.slice(position - line.from))![0].length
}

/** A list mark shows as a bullet or number, or not at all where a box stands for it. */
function decorateListMark(pass: InlinePass, node: SyntaxNode) {
  const {from, to} = node
  if (pass.tests.inSource(from, to)) return pass.list.marker(from, to)
  // The layout keys its markers by the position where the mark starts. A mark it doesn't know
  // stays as written.
  const marker = pass.layout.markers.get(from)
  if (!marker) return
  if (marker.task) return pass.list.hide(from, to)
  const text = pass.text(node)
  // Depth counts from 1, and deeper levels keep the last bullet: depth 5 gives min(5, 3) - 1 = 2,
  // the square.
  const widget = /^[-+*]$/.test(text)
    ? new ListMarkWidget(bullets[Math.min(marker.depth, bullets.length) - 1]!, "qz-list-mark qz-list-bullet")
    : new ListMarkWidget(text, "qz-list-mark")
  pass.list.replace({from, to, widget})
}

function decorateQuoteMark({list, tests, state}: InlinePass, {from, to}: SyntaxNode) {
  if (tests.inSource(from, to)) return list.marker(from, to)
  // One blank goes with the mark, so "> a" loses two characters; further blanks remain as
  // indentation.
  list.hide(from, /[ \t]/.test(state.sliceDoc(to, to + 1)) ? to + 1 : to)
}

/** The marks that begin a heading go with the blanks after them. */
function decorateHeaderMark(pass: InlinePass, {from, to}: SyntaxNode, heading: SyntaxNode) {
  const shown = pass.isActive(heading.from, heading.to) || pass.tests.inSource(from, to)
  const isOpening = from === heading.from
  // For "## Title" the mark ends at 2 and one blank follows, so the end is 3 and the style gets a
  // length of 3. Marks that don't open the heading, such as closing ones, take no blanks along.
  const end = isOpening ? to + blanksAfter(pass, to) : to
  if (shown && isOpening)
    pass.list.mark(from, end, {
      class: "qz-source-marker qz-heading-mark",
      attributes: {style: `--qz-mark-length:${end - from}`},
    })
  else pass.list.hideOrMark(shown, from, end)
}

export function decorateMark(pass: InlinePass, node: SyntaxNode) {
  const {parent} = node
  // Definitions of addresses are source.
  if (!parent || parent.name === "LinkReference") return
  if (node.name === "ListMark") return decorateListMark(pass, node)
  if (node.name === "QuoteMark") return decorateQuoteMark(pass, node)
  if (node.name === "HeaderMark") return decorateHeaderMark(pass, node, parent)
  const shown = pass.isRevealed(parent) || pass.tests.inSource(parent.from, parent.to)
  pass.list.hideOrMark(shown, node.from, node.to)
}
