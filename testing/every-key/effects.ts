import {normalizeHotkey} from "../../editor/shortcuts"

/**
 * What a key is there for.
 * - letter, word, to start, to end: deletes that much from the caret on, or the selection
 * - cuts: the selection, or else the caret's line; lines: always whole lines
 * - breaks: parts a block at the caret, or in place of the selection
 * - leaves: goes on below the code that the caret is in; elsewhere the same
 * - formats, blocks: changes how the selected letters look, or the blocks that they are in
 * - arranges: indents lines, or comments them out
 * - moves lines, copies lines, swaps: changes the order of letters
 * - inserts: puts a block in place of the selection, and parts text for it
 * - moves: only the caret or the selection
 */
export type Effect =
  | "letter"
  | "word"
  | "to start"
  | "to end"
  | "cuts"
  | "lines"
  | "breaks"
  | "leaves"
  | "formats"
  | "blocks"
  | "arranges"
  | "moves lines"
  | "copies lines"
  | "swaps"
  | "inserts"
  | "moves"

export type System = "linux" | "mac"

const keys: Partial<Record<Effect, string>> = {
  letter: "Backspace Shift-Backspace Delete Shift-Delete Ctrl-h Ctrl-d",
  word: "Mod-Backspace Mod-Delete Alt-Backspace Alt-Delete Ctrl-Alt-h",
  "to start": "Mod-Shift-Backspace",
  "to end": "Mod-Shift-Delete Ctrl-k",
  cuts: "cut",
  lines: "Mod-Shift-k",
  breaks: "Enter Shift-Enter Ctrl-o",
  leaves: "Mod-Enter Ctrl-Enter",
  formats: "Mod-b Mod-i Mod-u strike highlight code sub sup math",
  blocks:
    "Mod-0 Mod-1 Mod-2 Mod-3 Mod-4 Mod-5 Mod-6 Mod-t Mod-Shift-7 Mod-Shift-8 Mod-Shift-9 Mod-Shift-q Mod-Shift-x Mod-Shift-c Mod-Shift-m",
  arranges: "Tab Shift-Tab Mod-] Mod-[ Mod-Alt-\\ Mod-/ Alt-a",
  "moves lines": "Alt-ArrowUp Alt-ArrowDown",
  "copies lines": "Alt-Shift-ArrowUp Alt-Shift-ArrowDown",
  swaps: "Ctrl-t",
  inserts: "rule contents drawing",
}
const effects = new Map(
  Object.entries(keys).flatMap(([effect, names]) =>
    names.split(" ").map(key => [normalizeHotkey(key), effect as Effect] as const),
  ),
)
/** There, Cmd stands for what Ctrl and Shift are elsewhere. */
const onMac = new Map<string, Effect>([
  [normalizeHotkey("Mod-Backspace"), "to start"],
  [normalizeHotkey("Mod-Delete"), "to end"],
])

/** What a key is expected to do: of one that isn't known here, only to move. */
export const effectOf = (key: string, system: System): Effect =>
  (system === "mac" ? onMac.get(key) : undefined) ?? effects.get(key) ?? "moves"
