/*
 * Checks how a user's overrides are merged into the default shortcut table.
 */
import {expect, it} from "vitest"
import {getMarkdownShortcutBindings} from "./definitions"

it("binds the commands' keys as the user wants them", () => {
  // A blank key trims to "" and drops its command, while an unknown id is never looked up.
  const keys = getMarkdownShortcutBindings({
    "inline.bold": " Mod-g ",
    "inline.italic": " ",
    "no.such.command": "Mod-d",
  })
  expect(keys["inline.bold"]).toBe("Mod-g")
  expect(keys["inline.link"], "untouched").toBeTruthy()
  for (const id of ["inline.italic", "no.such.command"]) expect(Object.keys(keys)).not.toContain(id)
})
