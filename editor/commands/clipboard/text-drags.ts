import type {EditorState, TransactionSpec} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {visualModeFacet} from "../../syntax"
import {dropPosition} from "../../visual"
import {replacing} from "../replace/selection"
import {Steps} from "../steps"
import {rangeToCut, selectedContent} from "./copy"
import {pasteClip} from "./pasting/clip"

/** Brings the selected text to another place, as cutting and pasting it does. */
export function dropSelection(state: EditorState, position: number, isCopy: boolean): TransactionSpec {
  const {main} = state.selection
  const content = selectedContent(state)
  const steps = new Steps(state)
  if (!isCopy) steps.apply(replacing(state, rangeToCut(state, {...content, range: main})))
  steps.apply({selection: {anchor: steps.changes.mapPos(position, position < main.to ? -1 : 1)}})
  steps.apply(pasteClip(steps.state, {...content, isRich: true}))
  return steps.spec
}

/** Text that is dragged within an editor: the browser and the framework would move its raw letters. */
export function textDrags() {
  let dragged: EditorState | undefined
  return EditorView.domEventHandlers({
    dragstart({target}, {state}) {
      const isWidget = target instanceof HTMLElement && target.draggable
      const isText = !isWidget && !state.selection.main.empty && state.selection.ranges.length === 1
      dragged = isText && state.facet(visualModeFacet) ? state : undefined
    },
    dragend() {
      dragged = undefined
    },
    beforeinput(event) {
      // What is dragged out of the text, to a field or another program, stays in it as well.
      if (event.inputType !== "deleteByDrag") return false
      event.preventDefault()
      return true
    },
    drop(event, view) {
      const {state} = view
      // The selection may have taken in the marks around it since.
      const source = dragged?.doc === state.doc ? dragged : undefined
      if (!source || state.readOnly || event.dataTransfer?.files.length) return false
      event.preventDefault()
      dragged = undefined
      const position = dropPosition(view, event)
      const {from, to} = source.selection.main
      const isCopy = event.ctrlKey || event.altKey
      view.focus()
      if (position < from || position > to)
        view.dispatch(dropSelection(source, position, isCopy), {
          userEvent: isCopy ? "input.drop" : "move.drop",
        })
      return true
    },
  })
}
