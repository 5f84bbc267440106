import type {EditorState} from "@codemirror/state"
import {nodeAt, outward} from "../../editor/syntax"
import {randomBy} from "../random"
import {apply, edits, moveTo, open, select, selectionEnd, undoAll, undoAndRedo} from "./edits"
import {complaint} from "./judge"
import {letters} from "./notes"
import {anyNote} from "./rich-notes"
import {see, strayMarks} from "./seen"

/** An edit that a person would complain of, in a session that can be repeated by its number. */
export interface Fault {
  seed: number
  edit: string
  complaint: string
  /** The text with the caret or the ends of the selection in it. */
  before: string
  after: string
}

function marked(state: EditorState) {
  const {from, to, empty} = state.selection.main
  const text = state.doc.toString()
  return `${text.slice(0, from)}‸${empty ? "" : `${text.slice(from, to)}‸`}${text.slice(to)}`
}

const around = ({doc, selection}: EditorState) =>
  doc.sliceString(Math.max(0, selection.main.head - 1), selection.main.head + 1)

/** Cells of tables and the card of properties have inputs of their own. */
const hasOwnInput = (state: EditorState) =>
  [...outward(nodeAt(state, state.selection.main.head, -1))].some(({name}) =>
    /^(?:Table|FrontMatter)$/.test(name),
  )

/** Whether a position is within what shows as one thing, where neither a caret nor the end of a selection can be. */
const isWithinOne = (state: EditorState, position: number) =>
  [...outward(nodeAt(state, position))].some(
    ({name, from, to}) =>
      from < position &&
      to > position &&
      (/^(?:Comment|Autolink|Entity|Emoji|HTMLTag|Escape|InlineMath|HTMLBlock|CommentBlock|HorizontalRule|URL)$/.test(
        name,
      ) ||
        (name === "Link" && /^\[[[^]/.test(state.sliceDoc(from, from + 2)))),
  )

/** Whether a position is in the head of an alert, the label of a footnote or a table of contents. */
function isInLabel({doc}: EditorState, position: number) {
  const {from, text} = doc.lineAt(position)
  const [lead, mark] = /^([\s>]*(?:[-+*] |\d+\. )?)(\[!\w+\]|\[\^[^\]]+\]:|\[toc\])?/i.exec(text)!.slice(1)
  const offset = position - from - lead!.length
  return mark !== undefined && offset >= 0 && offset <= mark.length
}

/** A few random edits of a random note, up to the first one that goes wrong. */
export function session(seed: number): Fault | undefined {
  const random = randomBy(seed)
  const nextLetter = letters("typed")
  const note = anyNote(random)
  const steps = 1 + random.below(4)
  let state = open(note)
  for (let step = 0; step < steps; step++) {
    const places = see(state).filter(({look}) => !/^(?:TableCell|FrontMatter)/.test(look))
    if (!places.length) return
    if (step === 0 || hasOwnInput(state) || random.chance(0.5))
      state = moveTo(state, random.pick(places).position + random.below(2))
    if (random.chance(0.6)) state = select(state, selectionEnd(state, random))
    const {anchor, head} = state.selection.main
    if ([anchor, head].some(end => isWithinOne(state, end) || isInLabel(state, end))) return
    const needs = state.selection.main.empty ? "caret" : "selection"
    const name = random.pick(Object.keys(edits).filter(name => (edits[name]!.needs ?? needs) === needs))
    const edit = edits[name]!
    const typed = edit.types ? nextLetter() : ""
    const fault = (complaint: string, after = "") => ({
      seed,
      edit: name,
      complaint,
      before: marked(state),
      after,
    })
    let after: EditorState
    try {
      after = edit.run(state, typed, random)
    } catch (error) {
      return fault(String(error))
    }
    // Blanks beside marks wait for text: seen once the caret has left.
    const seen = (edit.takes || edit.breaks) && /[ *~=]/.test(around(after)) ? moveTo(after, 0) : after
    const found = complaint({before: state, after: seen, typed, takes: edit.takes, breaks: edit.breaks})
    if (found) return fault(found, marked(after))
    if (!undoAndRedo(after).doc.eq(after.doc))
      return fault("redo leads elsewhere", marked(undoAndRedo(after)))
    state = apply(after, {selection: {anchor: after.selection.main.head}})
    // A mark that was deleted as a letter leaves the other one.
    if (strayMarks(state)) return
  }
  const start = undoAll(state).doc.toString()
  if (start !== note)
    return {seed, edit: "undo", complaint: "undo leads elsewhere", before: note, after: start}
}
