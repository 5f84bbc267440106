import {thisSystem} from "../../../packages/core"
import type {EditingMode} from "../../stores"

/** The modes that there are now, each chosen by the digit of its place. */
export const editingModes: readonly EditingMode[] = ["wysiwyg", "split", "source"]

/** The keys of a mode, as menus show them. */
export function modeShortcut(mode: EditingMode): string {
  const digit = editingModes.indexOf(mode) + 1
  return thisSystem === "mac" ? `⌘⇧${digit}` : `Ctrl+Shift+${digit}`
}

/** What the digit keys give with Shift on a United States keyboard. */
const shifted: Record<string, string> = {"!": "1", "@": "2", "#": "3"}

type KeyPress = Pick<
  KeyboardEvent,
  "ctrlKey" | "metaKey" | "shiftKey" | "altKey" | "isComposing" | "code" | "key"
>

/** The editing mode that Ctrl+Shift and a digit choose. */
export function parseModeShortcut(event: KeyPress): EditingMode | undefined {
  if (event.isComposing || !(event.ctrlKey || event.metaKey) || !event.shiftKey || event.altKey)
    return undefined
  const digit = /^(?:Digit|Numpad)([1-3])$/.exec(event.code)?.[1] ?? shifted[event.key] ?? event.key
  return editingModes[Number(digit) - 1]
}
