/*
 * Runs 200 edits on a plain string and on its chunked counterpart, expecting equal lengths after
 * each and equal text at the end.
 */
import {expect, it} from "vitest"
import {ChunkedText} from "./chunked-text"

it("edits like a plain text, within and across its chunks", () => {
  let plain = Array.from({length: 60_000}, (_, index) => index.toString(36)).join("|")
  let chunked = ChunkedText.of(plain)
  for (let step = 0; step < 200; step++) {
    const from = (step * 7919) % plain.length
    // Empty, one-character, short and many-chunk ranges take turns, cut off at the text's end.
    const to = Math.min(plain.length, from + [0, 1, 100, 150_000][step % 4]!)
    const insert = step % 5 ? String(step) : "x".repeat(140_000)
    plain = plain.slice(0, from) + insert + plain.slice(to)
    chunked = chunked.replace(from, to, insert)
    expect(chunked.length).toBe(plain.length)
  }
  expect(chunked.toString() === plain).toBe(true)
  expect(chunked.equals(ChunkedText.of(plain))).toBe(true)
  // The length stays equal, so only the characters differ.
  expect(chunked.replace(5, 6, "\0").equals(chunked)).toBe(false)
  expect(chunked.replace(0, plain.length, "").toString()).toBe("")
})
