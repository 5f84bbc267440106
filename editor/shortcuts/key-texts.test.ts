/*
 * Pins down both directions of key texts: key events become texts in the editor's notation, and
 * those texts become labels or one canonical spelling. The system is passed in as a flag, so the
 * cases for a Mac and for others run on the same machine.
 */
import {expect, it} from "vitest"
import {formatShortcut, normalizeHotkey, shortcutFromKeyEvent} from "./key-texts"

type Press = Partial<KeyboardEvent> & {key: string; keyCode: number}

/**
 * A press holds only the fields its case needs: modifiers left out are undefined, which counts as
 * not held.
 */
const shortcutOf = (press: Press, isMac = false) => shortcutFromKeyEvent(press as KeyboardEvent, isMac)
const held = {
  ctrl: {ctrlKey: true},
  shiftCtrl: {shiftKey: true, ctrlKey: true},
}

// The key code decides the name and `key` only decides about Shift: "/" with code 55 is named "7"
// and keeps Shift, whereas "1" with code 49 already equals its name, so Shift is dropped as part
// of the digit.
it.each<[string, Press, string | null]>([
  ["a letter", {...held.shiftCtrl, key: "K", keyCode: 75}, "Shift-Mod-k"],
  ["all modifiers", {...held.shiftCtrl, altKey: true, key: "K", keyCode: 75}, "Alt-Shift-Mod-k"],
  ["a digit on an English keyboard", {...held.shiftCtrl, key: "&", keyCode: 55}, "Shift-Mod-7"],
  ["a digit on a German keyboard", {...held.shiftCtrl, key: "/", keyCode: 55}, "Shift-Mod-7"],
  ["an umlaut", {...held.shiftCtrl, key: "Ü", keyCode: 186}, "Shift-Mod-;"],
  ["a Russian letter", {...held.shiftCtrl, key: "Л", keyCode: 75}, "Shift-Mod-k"],
  ["a French digit, which needs Shift", {...held.shiftCtrl, key: "1", keyCode: 49}, "Mod-1"],
  ["a French digit's key without Shift", {...held.ctrl, key: "&", keyCode: 49}, "Mod-1"],
  ["Space", {shiftKey: true, key: " ", keyCode: 32}, "Shift-Space"],
  ["a function key", {shiftKey: true, key: "F5", keyCode: 116}, "Shift-F5"],
  ["a modifier alone", {shiftKey: true, key: "Shift", keyCode: 16}, null],
  ["a letter that is typed", {key: "b", keyCode: 66}, null],
  ["the key that moves on", {key: "Tab", keyCode: 9}, null],
  ["an arrow", {shiftKey: true, key: "ArrowUp", keyCode: 38}, null],
  ["a dead accent", {...held.ctrl, key: "Dead", keyCode: 220}, null],
])("reads %s", (_, press, shortcut) => expect(shortcutOf(press)).toBe(shortcut))

it("tells the keys of a Mac apart", () => {
  expect(shortcutOf({metaKey: true, key: "b", keyCode: 66}, true)).toBe("Mod-b")
  expect(shortcutOf({ctrlKey: true, key: "b", keyCode: 66}, true)).toBe("Ctrl-b")
  // Alt with a single character doesn't count as a command on a Mac; elsewhere the same press
  // would give "Alt-b".
  expect(shortcutOf({altKey: true, key: "∫", keyCode: 66}, true)).toBeNull()
})

// Modifiers come out in display order, however they were written. In "Mod--" only the first hyphen
// separates, so "-" is left as the key.
it.each([
  ["Alt-Shift-Mod-k", "Alt + Shift + Ctrl + K", "⌥ + ⇧ + ⌘ + K"],
  ["mod-shift-K", "Shift + Ctrl + K", "⇧ + ⌘ + K"],
  ["Mod--", "Ctrl + -", "⌘ + -"],
  ["Shift-Space", "Shift + Space", "⇧ + Space"],
])("shows %s", (text, pc, mac) => {
  expect(formatShortcut(text, false)).toBe(pc)
  expect(formatShortcut(text, true)).toBe(mac)
})

// Modifiers are sorted alphabetically here, so Mod comes before Shift, unlike in the shown order.
it("takes all ways to write a key for one", () =>
  expect(["Shift-Mod-k", "mod-shift-K", "Mod-Shift-k", ""].map(normalizeHotkey)).toEqual([
    ...Array(3).fill("Mod-Shift-k"),
    "",
  ]))
