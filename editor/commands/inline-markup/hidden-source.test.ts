/*
 * Checks that text inside link addresses, reference labels and HTML attributes is edited and
 * copied as plain source. One bar in a string is the caret, two are the ends of a selection.
 */
import {expect, it} from "vitest"
import {copySelection} from "../clipboard/copy"
import {pasteClip} from "../clipboard/pasting/clip"
import {sliceOf} from "../clipboard/slice"
import {deleteWord} from "../deletion/within-line"
import {replacing} from "../replace/selection"
import {check, markedText, stateOf} from "../testing"

it.each([
  ["[a](|)", "[a](u|)"],
  ["b [a](|old|) c", "b [a](u|) c"],
  ["- ![a](x/|old| 't')", "- ![a](x/u| 't')"],
  ["[a]|(old)|", "[a](u|)"],
  ["b [a][|old|] c", "b [a][u|] c"],
  ['<i class="|old|">a</i>', '<i class="u|">a</i>'],
])("typed or pasted text goes into addresses and attributes: %s", (before, after) => {
  const state = stateOf(before)
  const {main} = state.selection
  expect(markedText(state.update(replacing(state, main, "u")).state)).toBe(after)
  const clip = {plain: "u", slice: sliceOf("u"), isRich: false}
  expect(markedText(state.update(pasteClip(state, clip)).state)).toBe(after)
})

it("an address can be copied", () => {
  expect(copySelection(stateOf("b [a](|x_y_z|) c")).plain).toBe("x_y_z")
})

it("words of an address are deleted without the link's text", () => {
  check(deleteWord(-1), "[a](http://old|) c", "[a](http://|) c")
  // At the edge of the address nothing is left to delete in that direction, and neither the
  // bracket nor the link's text may go instead.
  check(deleteWord(-1), "[a](|old) c", "[a](|old) c")
  check(deleteWord(1), "[a](old|) c", "[a](old|) c")
})
