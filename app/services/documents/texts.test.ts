/*
 * Checks which line ends a text's fingerprint ignores, and how characters and words are counted.
 */
import {expect, it} from "vitest"
import {textFingerprint} from "./fingerprint"
import {countWords} from "./word-count"

it("tells texts apart, but not by their last line ends", () => {
  expect(textFingerprint("abc")).toBe("3:440920331")
  expect(textFingerprint("abc\r\n")).toBe("3:440920331")
  expect(textFingerprint("abc\r")).not.toBe("3:440920331")
})

// "中文abc" has three words, since each Han character matches alone first; in "abc中文" the run of
// letters takes in the Han characters too.
it.each([
  ["don't stop", 10, 2],
  ["中文abc", 5, 3],
  ["abc中文", 5, 1],
  ["😀", 1, 0],
  ["a".repeat(300_000), 300_000, 0],
])("counts %.12s", (text, characters, words) =>
  expect(countWords({text, length: text.length})).toEqual({characters, words}),
)
