import {expect, it} from "vitest"
import {getMarkdownShortcutBindings} from "./definitions"

it("binds the commands' keys as the user wants them", () => {
  const keys = getMarkdownShortcutBindings({
    "inline.bold": " Mod-g ",
    "inline.italic": " ",
    "inline.strike": "Mod-d",
  })
  expect(Object.entries(keys).slice(0, 3)).toEqual([
    ["inline.bold", "Mod-g"],
    ["inline.underline", "Mod-u"],
    ["inline.link", "Mod-k"],
  ])
  expect(Object.keys(keys)).toHaveLength(18)
})
