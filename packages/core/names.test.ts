/*
 * Checks that `isValidName` refuses what leads elsewhere, and that Windows refuses more.
 */
import {expect, it} from "vitest"
import {isValidName} from "."

it("takes only what names an entry of the folder itself", () => {
  for (const name of ["../x.md", "a/b.md", "/x", "..", "."]) expect(isValidName(name)).toBe(false)
  for (const name of ["..x", "a..md", "a\\b.md", "what?", "aux.md", "Con", "auxiliary.md"]) {
    expect(isValidName(name, "linux")).toBe(true)
    // "..x", "a..md" and "auxiliary.md" match nothing here, so Windows must take them.
    expect(isValidName(name, "windows")).toBe(!/[\\?]|^(aux.md|Con)$/.test(name))
  }
})
