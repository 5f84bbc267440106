import type {EditorState} from "@codemirror/state"
import {see} from "../writing/seen"

/** Tables and properties have inputs of their own. */
const hasOwnInput = /^(?:TableCell|FrontMatter)/

/** Where a click or a key can put the caret. */
export function caretPlaces(state: EditorState): number[] {
  const {doc} = state
  const letters = see(state)
  const text = letters.filter(({look}) => !hasOwnInput.test(look))
  const besideLetters = new Set(text.flatMap(({position}) => [position, position + 1]))
  const places = new Set<number>()
  for (let position = 0; position <= doc.length; position++) {
    const {head} = state.update({selection: {anchor: position}, userEvent: "select"}).state.selection.main
    const line = doc.lineAt(head)
    const isInput = letters.some(
      ({look, position}) => hasOwnInput.test(look) && position >= line.from && position <= line.to,
    )
    const isAmongMarks = /[^\s\u4e00-\ud7a3]/.test(doc.sliceString(Math.max(0, head - 1), head + 1))
    if (!isInput && !/^[> ]*\| ?---/.test(line.text) && (!isAmongMarks || besideLetters.has(head)))
      places.add(head)
  }
  return [...places].sort((a, b) => a - b)
}
