/*
 * Applies the changes to the old text, then checks the result and the number of changes.
 */
import {ChangeSet, Text} from "@codemirror/state"
import {expect, it} from "vitest"
import {lineChanges} from "./line-changes"

// Four lines to `ax\nbx` take 3: two edits in paired lines, one removal of the rest.
it.each([
  ["a\nb\nc", "a\nbx\nc", 1],
  ["a\nb\nc", "a\nc", 1],
  ["a\nb", "a", 1],
  ["a\nb", "b", 1],
  ["a", "a\nb\nc", 1],
  ["a\nb\nc", "ax\nbx\ncx", 3],
  ["a\nb\nc\nd", "ax\nbx", 3],
  ["a\nz", "ax\nb\nz", 2],
  ["a", "b\nc\nd", 2],
])("turns %j into %j line by line", (before, after, count) => {
  const changes = lineChanges(before, after)
  const text = ChangeSet.of(changes, before.length).apply(Text.of(before.split("\n")))
  expect(text.toString()).toBe(after)
  expect(changes).toHaveLength(count)
})
