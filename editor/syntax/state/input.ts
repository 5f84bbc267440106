// What the user's hands are at, as far as it keeps the editor from changing what shows.
import {type EditorState, StateEffect, type StateEffectType, StateField} from "@codemirror/state"

const setBy = (effect: StateEffectType<boolean>) =>
  StateField.define<boolean>({
    create: () => false,
    update: (value, {effects}) => effects.findLast(each => each.is(effect))?.value ?? value,
  })

/** Says that an input method begins or ends to compose, in the text or in an input of a widget. */
export const setComposing = StateEffect.define<boolean>()
export const composingField = setBy(setComposing)
export const isComposing = (state: EditorState) => state.field(composingField, false) ?? false

/** Whether nothing may change the text: the document is read-only, or an input method is composing. */
export const isLocked = (state: EditorState) => state.readOnly || isComposing(state)

/** Says that the pointer begins or ends to drag a selection or a block. */
export const setDragging = StateEffect.define<boolean>()
export const draggingField = setBy(setDragging)
export const isDragging = (state: EditorState) => state.field(draggingField, false) ?? false
