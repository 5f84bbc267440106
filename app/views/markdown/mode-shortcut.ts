import type {EditingMode} from "../../stores"

const modes: Record<string, EditingMode> = {"1": "wysiwyg", "2": "split", "3": "source"}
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
  return modes[digit]
}
