import {StateEffect, StateField} from "@codemirror/state"
import {EditorView} from "@codemirror/view"

/** Says where a run of moves by visual lines began, or that none is going on. */
export const setVisualLineMoveOrigin = StateEffect.define<number | null>()

/**
 * While the caret walks the visual lines of one wrapped line, marks stay shown or hidden as they were where it
 * set out: what is revealed is decided as if the caret still stood there.
 */
export const visualLineMoveOrigin = StateField.define<number | null>({
  create: () => null,
  update(origin, transaction) {
    const ends = transaction.docChanged || transaction.reconfigured || transaction.selection !== undefined
    let value = ends ? null : origin
    for (const effect of transaction.effects) if (effect.is(setVisualLineMoveOrigin)) value = effect.value
    return value
  },
})

const keepsRun = new Set(["ArrowUp", "ArrowDown", "Shift", "Control", "Alt", "Meta"])

function endRun(view: EditorView) {
  if (view.state.field(visualLineMoveOrigin) !== null)
    view.dispatch({effects: setVisualLineMoveOrigin.of(null)})
  return false
}

export const visualLineMoveOriginTracking = [
  visualLineMoveOrigin,
  EditorView.domEventHandlers({
    keydown: (event, view) => !keepsRun.has(event.key) && endRun(view),
    pointerdown: (_event, view) => endRun(view),
  }),
]
