// What a line shows that no single syntax node tells.
import type {SyntaxNode} from "@lezer/common"
import {htmlElementEnds} from "../../../markdown/html-tags"
import type {TextRange} from "../../../syntax"
import {editorTexts} from "../../../texts"
import {FootnoteBackrefWidget} from "../../widgets/footnote-backref"
import {TextWidget} from "../../widgets/text"
import {alignmentAt} from "../aligned-blocks"
import {overlapping} from "../overlapping"
import {decorateElement, inlineTagStart} from "./html-elements"
import {hasLinkDestination} from "./links"
import type {InlinePass, NamedRange, VisibleLine} from "./pass"

/**
 * Matches "- [x] done" and "2) [X] done", but not "- [ ] open".
 */
const completedTask = /^\s*(?:[-+*]|\d+[.)])\s+\[[xX]\]/

function decorateCompletedTask({state, tree, list}: InlinePass, line: VisibleLine) {
  // Looks leftwards from the line's end and climbs to the nearest list item, which alone decides:
  // an open task nested in a completed one doesn't get the class. Code ends the climb first.
  for (let node: SyntaxNode | null = tree.resolve(line.to, -1); node; node = node.parent) {
    if (node.name === "FencedCode" || node.name === "CodeBlock") return
    if (node.name !== "ListItem") continue
    const first = state.doc.lineAt(node.from)
    // The item's first line is tested, whichever of its lines is being decorated, so continuation
    // lines get the class too. Cutting at the item's start drops what stands before it: "> - [x]
    // a" is tested as "- [x] a".
    if (completedTask.test(first.text.slice(node.from - first.from)))
      list.line(line.from, {class: "qz-task-completed"})
    return
  }
}

const footnoteDefinition = /^ {0,3}\[\^([^\]\n]+)\]:/

function decorateFootnoteDefinition({editor, document, list}: InlinePass, line: VisibleLine) {
  const footnote = document?.footnotes.find(({from, to}) => from <= line.from && line.to <= to)
  if (!footnote) return
  list.line(line.from, {class: "qz-footnote-line"})
  // Only the line on which the footnote begins has a marker. Later lines of the same footnote keep
  // just the line class.
  const definition = line.from === footnote.from ? footnoteDefinition.exec(line.text) : null
  if (!definition) return
  list.mark(line.from, line.from + definition[0].length, {class: "qz-footnote-definition-marker"})
  const {toFootnoteReference} = editorTexts(editor.preferences.locale).surface
  // Placed at the end of the whole footnote, though it is added while its first line is handled,
  // so it is added once.
  list.widget(footnote.to, new FootnoteBackrefWidget(definition[1]!, toFootnoteReference), 1)
}

function decorateFootnoteReference(pass: InlinePass, {from, to}: TextRange, label: string) {
  const {list, tests} = pass
  list.mark(from, to, {
    tagName: "sup",
    class: "pm-footnote qz-footnote-reference",
    attributes: {"data-qz-footnote-label": label},
  })
  // Leaves out "[^" and "]": a reference from 10 to 15, such as "[^ab]", has its label from 12 to
  // 14.
  const [labelFrom, labelTo] = [from + 2, to - 1]
  list.mark(labelFrom, labelTo, {class: "pm-footnote-content"})
  const shown = tests.caretAt(from, to) || pass.isShown(from, to)
  list.hideOrMark(shown, from, labelFrom)
  list.hideOrMark(shown, labelTo, to)
}

/**
 * Whether code, a formula, a picture or brackets without an address keep something on the line from being what it looks
 * like.
 */
const isLiteral = (
  pass: InlinePass,
  literals: readonly NamedRange[],
  {from, to}: TextRange,
  isElement: boolean,
) =>
  overlapping(literals, from, to).some(node => {
    // A link around an element blocks it only when it has no address, as in "[<b>x</b>]". A link
    // never blocks a footnote, whatever it holds.
    if (node.name === "Link") return isElement && node.from < from && !hasLinkDestination(pass.text(node))
    // Inline code, formulas and images that lie wholly within an element don't block it; any other
    // overlap does. For a footnote, each literal besides a link blocks.
    return !(isElement && /^Inline|^Image$/.test(node.name) && node.from > from && node.to < to)
  })

const footnoteOrElement = new RegExp(`\\[\\^([^\\]\\n]+)\\]|${inlineTagStart}`, "gi")

function decorateFootnotesAndElements(pass: InlinePass, line: VisibleLine) {
  const {text} = line
  if (!text.includes("<") && !text.includes("[^")) return
  // Tags have to go from the literals, or an element would be blocked by its own.
  const literals = pass.literalsOn(line).filter(node => node.name !== "HTMLTag")
  const ends = htmlElementEnds(text)
  // End of the last decorated element, as an index into the line. Matches before it are skipped,
  // since decorateElement was given the whole element. A rejected match doesn't move it, so
  // elements inside still get their turn.
  let resume = 0
  for (const {0: match, 1: label, index} of text.matchAll(footnoteOrElement)) {
    const from = line.from + index
    if (index < resume || pass.isClaimed(from)) continue
    // The label is captured only by the footnote half of the pattern. A footnote ends with its
    // match, an element where its closing tag does, and an element without a known end on this
    // line is skipped.
    const isElement = label === undefined
    const end = isElement ? ends.get(index) : index + match.length
    if (end === undefined) continue
    const range = {from, to: line.from + end}
    if (isElement && pass.multilineElements.some(element => element.from <= from && element.to >= range.to))
      continue
    if (pass.isCovered(from, range.to) || isLiteral(pass, literals, range, isElement)) continue
    if (isElement) {
      decorateElement(pass, from, text.slice(index, end))
      resume = end
    } else if (pass.enabled("footnotes") && index > 0 && text[end] !== ":")
      decorateFootnoteReference(pass, range, label)
  }
}

export function decorateLineExtras(pass: InlinePass) {
  const {editor, list, document} = pass
  for (const line of pass.lines) {
    if (pass.isCovered(line.from, line.to)) continue
    const alignment = alignmentAt(document, line.from)
    if (alignment) list.line(line.from, {class: `qz-aligned-${alignment}`})
    if (editor.preferences.completedTaskStrikethrough !== false && pass.enabled("tasks"))
      decorateCompletedTask(pass, line)
    if (editor.preferences.showHardBreaks && /(?: {2,}|\\)$/.test(line.text) && !pass.isInsideRaw(line.to))
      list.widget(line.to, new TextWidget("↵", "qz-hard-break"), 1)
    if (pass.enabled("footnotes")) decorateFootnoteDefinition(pass, line)
    decorateFootnotesAndElements(pass, line)
  }
}
