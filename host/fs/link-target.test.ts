/*
 * Runs followLinks over a table of links in memory with Windows path rules, so it needs neither a
 * disk nor Windows.
 */
import {win32} from "node:path"
import {expect, it} from "vitest"
import {followLinks} from "./link-target"

it("looks at no other machine, whichever link on the way leads there", async () => {
  // "far" crosses three links: itself, then "near" to C:\other, then C:\other\deep, which leaves
  // the machine.
  const links: Record<string, string> = {
    "C:\\notes\\away": "\\\\host\\share",
    "C:\\notes\\near": "..\\other",
    "C:\\notes\\far": "near\\deep\\further",
    "C:\\other\\deep": "\\\\host\\share\\deep",
    "C:\\notes\\round": "round",
    "\\\\host\\share\\link": "note.md",
  }
  // Rejects for a path without an entry, which followLinks takes as an ordinary step.
  const readLink = async (path: string) => links[path] ?? Promise.reject(new Error("EINVAL"))
  const ends = ["away", "near", "near\\a.md", "far", "round", "a.md"].map(name => `C:\\notes\\${name}`)
  const found = [...ends, "\\\\host\\share\\link"].map(path => followLinks(path, readLink, win32))
  expect(await Promise.all(found)).toEqual([
    undefined,
    "C:\\other",
    "C:\\other\\a.md",
    undefined,
    undefined,
    "C:\\notes\\a.md",
    "\\\\host\\share\\note.md",
  ])
})
