import type {EditorState} from "@codemirror/state"
import type {Clip} from "../../editor/commands/clipboard/pasting/clip"
import {edits, open, undoAll} from "../writing/edits"
import {paste} from "./clips"
import {isRaw, pasteComplaint, read, typeComplaint} from "./judge"
import {marked, typedLetter} from "./places"

/** What a person would complain of, and the texts on the way there. */
export interface Fault {
  complaint: string
  steps: string[]
}

export const type = (state: EditorState) => edits.type!.run(state, typedLetter, undefined as never)

/** Where a copied line goes: above the block with the caret, but above the caret's line in code or as one of several. */
function placeOfLine({doc, selection}: EditorState, {openStart, openEnd}: Clip["slice"]) {
  const {seen} = read(open(doc.toString()))
  const line = doc.lineAt(selection.main.head)
  const own = seen.find(({position}) => position >= line.from && position <= line.to)
  const isLine = openStart || openEnd || (own && isRaw(own))
  const first = isLine ? own : seen.find(({block}) => block === own?.block)
  return first?.position ?? selection.main.head
}

/** One paste, a letter, and all undone. */
export function pasteFault(state: EditorState, clip: Clip): Fault | undefined {
  const before = read(state)
  const {slice} = clip
  const content = read(open(clip.isRich ? slice.text : clip.plain))
  const place = slice.isLine ? placeOfLine(state, slice) : state.selection.main.head
  const isWhole = slice.isLine || /\n\s*$/.test(clip.plain)
  let after = state
  const fault = (complaint: string, ...states: EditorState[]) => ({
    complaint,
    steps: [state, after, ...states].map(marked),
  })
  try {
    after = paste(state, clip)
    const pasted = read(after)
    const torn = pasteComplaint({before, place, clip: content, isWhole, after: pasted})
    if (torn) return fault(torn)
    const written = type(after)
    const index = before.seen.filter(({position}) => position < place).length + content.seen.length
    const lost = typeComplaint(pasted, typedLetter, index, read(written))
    if (lost) return fault(lost, written)
    if (!undoAll(written).doc.eq(state.doc)) return fault("undo leads elsewhere", undoAll(written))
  } catch (error) {
    return fault(String(error))
  }
}

/** The complaints, each with its shortest example. */
export function report(faults: readonly Fault[]): string[] {
  const groups = new Map<string, Fault[]>()
  for (const fault of faults) groups.set(fault.complaint, [...(groups.get(fault.complaint) ?? []), fault])
  return [...groups].map(([complaint, all]) => {
    const texts = all.map(({steps}) => steps.join("\n=>\n"))
    const [example] = texts.toSorted((a, b) => a.length - b.length)
    return `${complaint} (${all.length})\n${example}`
  })
}
