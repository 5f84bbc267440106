/*
 * Pins down how a plain folder path is encoded, that a file: folder passes through, and which
 * arguments give null.
 */
import {expect, it} from "vitest"
import {pluginFileUrl} from "./plugin-files"

it("gives the address of a plugin's file, and none for what is not one", () => {
  const folder = "/home/Ann Lee/50% #1/remote-plugins/"
  expect(pluginFileUrl(folder, "draw", "plugin.js", "1.2.0-beta+1")).toBe(
    "file:///home/Ann%20Lee/50%25%20%231/remote-plugins/draw/plugin.js?v=1.2.0-beta%2B1",
  )
  expect(pluginFileUrl("file:///plugins", "draw", "style.css")).toBe("file:///plugins/draw/style.css")
  // Each row spoils one argument; the empty file name is refused because the pattern needs at
  // least one character.
  const refused = [
    ["", "draw", "plugin.js"],
    [folder, "../draw", "plugin.js"],
    [folder, "draw", "../plugin.js"],
    [folder, "draw", ""],
  ] as const
  for (const [folder, id, name] of refused) expect(pluginFileUrl(folder, id, name)).toBeNull()
})
