/*
 * Types an x over a selection in each sample and compares the resulting text and caret, to pin
 * down which formatting the new text takes on.
 */
import {expect, it} from "vitest"
import {markedText, stateOf} from "../testing"
import {replacing} from "./selection"

// Bars enclose the selection, and a single one is the caret. A link survives only if all replaced
// text lies in it.
it.each([
  ["the format that the selection begins in", "a |**b** c| d", "a **x|** d"],
  ["none where that is a blank", "a| **b**|", "ax|"],
  ["a link's address, as its new text", "a |[b](u)| c", "a [x|](u) c"],
  ["no address with the text behind the link", "a |[b](u) c| d", "a x| d"],
  ["no head of an alert", "a|b\n\n> [!note]\n> |c", "ax|c"],
  ["its own raised text, which holds no blanks", "^ab^ ^|c|d^", "^ab^ ^x|d^"],
  ["no formula", "a |$b$ c| d", "a x| d"],
  ["no link to a note", "a |[[b]]| c", "a x| c"],
])("text typed over a selection gets %s", (_name, before, after) => {
  const state = stateOf(before)
  expect(markedText(state.update(replacing(state, state.selection.main, "x")).state)).toBe(after)
})
