/*
 * Checks how the list selects ranges, single entries and files, and how it finds typed names,
 * without a page.
 */
import {expect, it} from "vitest"
import {EntryList} from "./entry-list"

/**
 * A name that ends with "/" makes a folder.
 */
function listOf(names: string[], isMultiple = true) {
  const list = new EntryList(isMultiple)
  list.show(names.map(name => ({name, isFolder: name.endsWith("/"), size: 0, modified: 0})))
  return list
}

const selectedNames = (list: EntryList) => list.selected.map(({name}) => name)

it("selects a range from the entry that was selected last", () => {
  const list = listOf(["a", "b", "c", "d", "e"])
  list.select(2)
  list.select(4, {extend: true})
  expect(selectedNames(list)).toEqual(["c", "d", "e"])
  // Extending keeps the anchor at index 2, so the range turns round and drops "d" and "e".
  list.select(1, {extend: true})
  expect(selectedNames(list)).toEqual(["b", "c"])
  list.select(4, {toggle: true})
  expect(selectedNames(list)).toEqual(["b", "c", "e"])
})

it("selects one entry where only one may be chosen", () => {
  const list = listOf(["a", "b", "c"], false)
  list.select(0)
  // Without multiple selection, extending selects like a plain click, and selecting all files does
  // nothing.
  list.select(2, {extend: true})
  list.selectAllFiles()
  expect(selectedNames(list)).toEqual(["c"])
})

it("selects all files, but no folder", () => {
  const list = listOf(["letters/", "a", "b"])
  list.selectAllFiles()
  expect(selectedNames(list)).toEqual(["a", "b"])
})

it("finds the name that begins with what is typed", () => {
  const list = listOf(["Notes", "Nutrition", "Tasks"])
  // The letters follow quickly enough to add up: "n", "nu", "nux".
  expect(["n", "u", "x"].map(letter => list.indexOfTyped(letter))).toEqual([0, 1, -1])
})
