/*
 * Checks which Markdown commands are reported for sharing a key, with the keys in a map that
 * changes between the checks.
 */
import {expect, it} from "vitest"
import {markdownShortcutDefinitions} from "../../../editor/shortcuts"
import {findHotkeyConflicts} from "./hotkeys"

it("finds commands whose key has another use, however it is written", () => {
  const keys = new Map(markdownShortcutDefinitions.map(({id, defaultKey}) => [id, defaultKey]))
  const conflicts = () => [...findHotkeyConflicts(id => keys.get(id)!)]
  expect(conflicts()).toEqual([])
  // Both commands that share a key are named, but two without a key don't clash.
  keys.set("inline.italic", "mod-B").set("inline.link", "").set("inline.image", "")
  expect(conflicts()).toEqual(["inline.bold", "inline.italic"])
  // The application's own Mod-s has no command to name.
  keys.set("inline.italic", "Mod-i").set("inline.bold", "Mod-S")
  expect(conflicts()).toEqual(["inline.bold"])
})
