import {type EditorState, Transaction} from "@codemirror/state"
import {enclosing} from "../../editor/syntax"
import {randomBy} from "../random"
import {edits, undoAll} from "../writing/edits"
import {looksComplaint} from "../writing/judge"
import {anyNote} from "../writing/rich-notes"
import {strayMarks} from "../writing/seen"
import {type Effect, effectOf, type System} from "./effects"
import {isDeletion, keyComplaint, typingComplaint} from "./judge"
import {emptyState, keysOf, type Press} from "./keys"
import {caretPlaces} from "./places"
import {settled} from "./stand-in"
import {shown, typed} from "./texts"

const random = randomBy(0)
const unrecorded = Transaction.addToHistory.of(false)

export function marked({doc, selection}: EditorState) {
  const {from, to, empty} = selection.main
  return shown(
    `${doc.sliceString(0, from)}‸${empty ? "" : `${doc.sliceString(from, to)}‸`}${doc.sliceString(to)}`,
  )
}

/** A text as it was opened: nothing in it can be undone. */
export const opened = (text: string) =>
  settled(emptyState.update({changes: {from: 0, insert: text}, filter: false, annotations: unrecorded}))

interface Fault {
  complaint: string
  /** The states that led there. */
  steps: EditorState[]
}

/** Presses a key, then once more or types a letter, and takes all back. Answers what a person would complain of. */
function faultOf(press: Press, effect: Effect, before: EditorState): Fault | undefined {
  const after = press(before)
  const wrong = keyComplaint(effect, before, after)
  if (wrong) return {complaint: wrong, steps: [before, after]}
  // In a table's cell, which has an input of its own, the caret is no longer in the text.
  if (enclosing(after, after.selection.main.head, -1, "Table")) return
  // A mark that was deleted as a letter leaves the other one.
  const isTorn = strayMarks(after).length > strayMarks(before).length
  if (before.selection.main.empty && effect !== "swaps" && !isTorn && !after.doc.eq(before.doc)) {
    const again = press(after)
    const wrongAgain = keyComplaint(effect, after, again)
    if (wrongAgain) return {complaint: wrongAgain, steps: [before, after, again]}
  }
  const written = edits.type!.run(after, typed, random)
  // Marks around the caret wait for text, and so do those behind a blank: only then they are read as such.
  const {head} = after.selection.main
  const isWaiting = effect === "formats" || after.sliceDoc(head - 1, head) === "\t"
  const wrongTyping = isWaiting
    ? undefined
    : (typingComplaint(before, after, written) ??
      (isDeletion(effect) ? looksComplaint(before, written, typed) : undefined))
  if (wrongTyping) return {complaint: wrongTyping, steps: [before, after, written]}
  const undone = undoAll(written)
  if (!undone.doc.eq(before.doc))
    return {complaint: "undo leads elsewhere", steps: [before, after, written, undone]}
}

function tryKey(press: Press, effect: Effect, before: EditorState): Fault | undefined {
  try {
    return faultOf(press, effect, before)
  } catch (error) {
    return {complaint: String(error), steps: [before]}
  }
}

const caretPlacesNear = (places: readonly number[], anchor: number) => {
  const index = places.indexOf(anchor)
  return places.slice(Math.max(0, index - 12), index + 13)
}

/** Presses random keys in a random note, each in the note as it was. Answers what a person would complain of. */
export function complaintsInNote(seed: number, keys: number): string[] {
  const random = randomBy(seed)
  const start = opened(anyNote(random))
  const places = caretPlaces(start)
  if (!places.length) return []
  const all = editingKeys("linux")
  return Array.from({length: keys}, () => {
    const anchor = random.pick(places)
    const head = random.chance(0.5) ? anchor : random.pick(caretPlacesNear(places, anchor))
    const {key, press, effect} = random.pick(all)
    const before = start.update({selection: {anchor, head}, filter: false, annotations: unrecorded}).state
    const fault = tryKey(press, effect, before)
    return fault ? `${seed} ${key}: ${fault.complaint}\n${fault.steps.map(marked).join("\n=>\n")}` : ""
  }).filter(Boolean)
}

/** The keys that change text. Where others lead, only a page knows. */
function editingKeys(system: System) {
  const onLinux = keysOf("linux")
  return [...keysOf(system)].flatMap(([key, press]) => {
    const effect = effectOf(key, system)
    const isKnown = system !== "linux" && onLinux.has(key) && effectOf(key, "linux") === effect
    return effect === "moves" || isKnown ? [] : {key, press, effect}
  })
}

/**
 * Presses each editing key at every place of a text where the caret can stand. Answers what a person would complain of,
 * the shortest case of each kind. Of a Mac's keys, those are left out that do the same everywhere.
 * @param reach over how many of the next places selections go as well
 */
export function complaintsAbout(text: string, system: System, reach = 0): string[] {
  const start = opened(text)
  const places = caretPlaces(start)
  const selections = places.flatMap((anchor, index) =>
    places.slice(index, index + 1 + reach).map(head => ({anchor, head})),
  )
  const kinds = new Map<string, {report: string; count: number}>()
  for (const {key, press, effect} of editingKeys(system))
    for (const selection of selections) {
      const before = start.update({selection, filter: false, annotations: unrecorded}).state
      const fault = tryKey(press, effect, before)
      if (!fault) continue
      const complaint = shown(fault.complaint)
      const kind = `${key}: ${complaint.replace(/[A-Z✎]+/g, "X")}`
      const report = `${key}: ${complaint}\n${fault.steps.map(marked).join("\n=>\n")}`
      const known = kinds.get(kind)
      const shortest = known && known.report.length <= report.length ? known.report : report
      kinds.set(kind, {report: shortest, count: (known?.count ?? 0) + 1})
    }
  return [...kinds.values()].map(({report, count}) => `${report}\n${count} times`)
}
