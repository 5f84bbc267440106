/*
 * Checks the naming rules with tables of plain values, without touching any file.
 */
import {expect, it} from "vitest"
import {copyName, numberedName, typedName} from "./names"

it("names copies", () => {
  // A number already in the name is added to: "notes - copy 4" at n = 1 gives 4 + 1 = 5.
  const cases: [name: string, isDirectory: boolean, n: number, copy: string][] = [
    ["notes.md", false, 1, "notes - Copy.md"],
    ["notes.md", false, 2, "notes - Copy 2.md"],
    ["notes - Copy.md", false, 1, "notes - Copy 2.md"],
    ["notes - copy 4.md", false, 1, "notes - Copy 5.md"],
    ["x - COPY 9.txt", false, 1, "x - Copy 10.txt"],
    ["img.v2", true, 1, "img.v2 - Copy"],
    [".gitignore", false, 1, ".gitignore - Copy"],
  ]
  for (const [name, isDirectory, n, copy] of cases) expect(copyName(name, isDirectory, n)).toBe(copy)
})

it("numbers new items whose name is taken", () => {
  // The highest candidate wins: "report (7)" gives 8 at attempt 2, since 7 + 1 exceeds 2, but 9 at
  // attempt 9.
  const cases: [name: string, n: number, next: string][] = [
    ["untitled.md", 2, "untitled (2).md"],
    ["untitled.md", 3, "untitled (3).md"],
    ["report (7).md", 2, "report (8).md"],
    ["report (7).md", 9, "report (9).md"],
  ]
  for (const [name, n, next] of cases) expect(numberedName(name, false, n)).toBe(next)
})

it("takes what is typed before the old ending for the name that is meant", () => {
  // One doubled ending is cut, unless the old name was doubled itself, as "a.md.md" is.
  for (const [typed, old, name] of [
    ["plan.md.md", "untitled.md", "plan.md"],
    ["plan.txt.md", "untitled.md", "plan.txt.md"],
    ["a.md.md", "a.md.md", "a.md.md"],
    ["notes", "untitled", "notes"],
    ["  .md", "plan.md", ""],
    [".ignore", ".gitignore", ".ignore"],
  ] as const)
    expect(typedName(typed, old)).toBe(name)
})
