import {expect, it} from "vitest"
import {applyDocumentChanges, type ChangeBatch} from "../../../packages/core"
import {ChunkedText} from "./chunked-text"

it("becomes the same text as any other, change by change", () => {
  let seed = 7
  const random = (limit: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % limit
  }
  let plain = "0123456789".repeat(20_000)
  const text = new ChunkedText(plain)
  for (let round = 0; round < 300; round++) {
    const batch: ChangeBatch = []
    for (let from = random(plain.length + 1), count = random(3); count >= 0; count--) {
      const to = Math.min(plain.length, from + random(random(9) ? 9 : 150_000))
      batch.push({from, to, insert: "x".repeat(random(random(9) ? 9 : 300_000))})
      from = Math.min(plain.length, to + random(70_000))
    }
    const changed = applyDocumentChanges(plain, [batch])
    if (!text.change([batch])) expect(changed === plain).toBe(true)
    plain = changed
    expect(text.length).toBe(plain.length)
    if (!(round % 7)) expect(text.toString() === plain).toBe(true)
  }
  text.change([[{from: 0, to: plain.length, insert: ""}], [{from: 0, to: 0, insert: "new"}]])
  expect(`${text}`).toBe("new")
  expect(() => text.change([[{from: 0, to: 1, insert: ""}], [{from: 0, to: 3, insert: ""}]])).toThrow()
  expect(`${text}`).toBe("new")
})
