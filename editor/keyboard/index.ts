import {Keyboard} from "./keyboard"

export {cycleFocus, keepKeysWithin} from "./cycle-focus"
export {isShown, openDialog} from "./elements"
export type {Keyboard} from "./keyboard"
export {isComposed, isModifier} from "./keys"
export {takeTypedText} from "./typed-text"

const keyboards = new WeakMap<Document, Keyboard>()

/** The owner of a page's keyboard. It is at work from the first call on. */
export function keyboardOf(page: Document): Keyboard {
  const known = keyboards.get(page)
  if (known) return known
  const keyboard = new Keyboard(page)
  keyboards.set(page, keyboard)
  return keyboard
}
