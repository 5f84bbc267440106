// Putting Markdown into a note, whatever its source, so that its text joins the text there and its blocks stay blocks.
import {language} from "@codemirror/language"
import type {EditorState, TransactionSpec} from "@codemirror/state"
import {containerPrefixLength, readItemLine} from "../../../syntax"
import {visualEnter} from "../../keys/enter"
import {continueListOnEnter} from "../../lists/enter"
import type {Leaf} from "../../replace/leaves"
import {replacing} from "../../replace/selection"
import {textAt} from "../../replace/text-at"
import {Steps} from "../../steps"
import {firstOf} from "../../target"
import type {Slice} from "../slice"
import {pasteBlocks} from "./blocks"
import {caretBehind} from "./caret-behind"
import {pasteElsewhere} from "./elsewhere"
import {pasteLine} from "./line"
import {withoutEdgeBreaks} from "./line-breaks"
import {inlineFor, pasteInline} from "./text"

/** The block of text with the caret. In front of a heading's mark or of blanks is in front of the text. */
function textAtCaret(steps: Steps): Leaf | undefined {
  const {doc, selection} = steps.state
  const {from, head} = selection.main
  const rest = doc.sliceString(head, doc.lineAt(head).to)
  const leaf = textAt(steps.state, head) ?? textAt(steps.state, head + rest.length - rest.trimStart().length)
  if (leaf && from < leaf.from) steps.apply({selection: {anchor: leaf.from}})
  return leaf
}

/** Where a slice goes, once what is selected has made room. */
function makeRoom(steps: Steps, isWhole: boolean) {
  const {main} = steps.state.selection
  if (!main.empty) {
    // A letter shows which block and formatting stay for new text.
    steps.apply(replacing(steps.state, main, isWhole ? "" : "x"))
    const {head} = steps.state.selection.main
    if (!isWhole) steps.apply({selection: {anchor: head - 1, head}})
  }
  return textAtCaret(steps)
}

/** The blanks behind a selection with which its block begins. Once that is gone, they would not be text. */
function blanksBehind({doc, selection}: EditorState): string {
  const {from, to, empty} = selection.main
  const line = doc.lineAt(from)
  const isFirst = from - line.from <= containerPrefixLength(line.text)
  return empty || !isFirst ? "" : /^[ \t]*/.exec(doc.sliceString(to, doc.lineAt(to).to))![0]
}

/** Whether Markdown ends with text that can go on in its line. */
function endsWithText(state: EditorState, source: string) {
  const {lastChild} = state.facet(language)!.parser.parse(source).topNode
  return !source.endsWith("\n") && (!lastChild || lastChild.name === "Paragraph")
}

/** Whether the caret is in front of an item's text: whole blocks become an item above it. */
function isItemStart({doc, selection}: EditorState, {from, to}: Leaf) {
  const {head} = selection.main
  return (
    head === from &&
    from < to &&
    readItemLine(doc.lineAt(head).text)?.contentStart === head - doc.lineAt(head).from
  )
}

function pasteIntoText(steps: Steps, leaf: Leaf, slice: Slice) {
  const text = withoutEdgeBreaks(slice.text)
  const inline = text || !slice.text ? inlineFor(steps.state, leaf, slice) : undefined
  if (inline) return steps.apply(pasteInline(steps.state, leaf, inline))
  const {main} = steps.state.selection
  if (!main.empty) steps.apply(replacing(steps.state, main))
  const place = main.empty ? leaf : textAtCaret(steps)
  if (!place) return pasteElsewhere(steps, slice)
  const isWhole = text !== "" && !slice.openEnd && slice.text.endsWith("\n")
  if (isWhole && isItemStart(steps.state, place))
    return pasteLine(steps, {text: slice.text, openStart: false, openEnd: false})
  if (text) return pasteBlocks(steps, place, slice, text)
  // Nothing but the end of a block.
  steps.run(firstOf(visualEnter, continueListOnEnter))
}

/** What goes in place of the selection, whose block keeps its text behind that. */
function pasteParts(steps: Steps, slice: Slice) {
  const {from, to} = steps.state.selection.main
  const behind = blanksBehind(steps.state)
  if (behind) steps.apply({selection: {anchor: from, head: to + behind.length}})
  const blanks = behind && endsWithText(steps.state, slice.text) ? behind : ""
  const added = {...slice, text: slice.text + blanks}
  const leaf = makeRoom(steps, !slice.openEnd && slice.text.endsWith("\n"))
  if (leaf) pasteIntoText(steps, leaf, added)
  else pasteElsewhere(steps, added)
  if (blanks) steps.apply({selection: {anchor: steps.state.selection.main.head - blanks.length}})
}

/** Puts a slice in the place of the selection, and the caret behind it. */
export function pasteSlice(state: EditorState, slice: Slice): TransactionSpec {
  const steps = new Steps(state)
  if (slice.isLine && state.selection.main.empty) pasteLine(steps, slice)
  else pasteParts(steps, slice)
  if (/(?:```|~~~|\$\$)\s*$/.test(steps.line.text)) {
    const {head} = steps.state.selection.main
    steps.apply({selection: {anchor: caretBehind(steps.state, head)}})
  }
  return steps.spec
}
