import {expect, it} from "vitest"
import {complaintsInNote} from "./run"

/** New ones with KEYS_NOTES=1000, from KEYS_SEED on. */
const count = Number(process.env.KEYS_NOTES ?? 10)
const first = Number(process.env.KEYS_SEED ?? 1)

it("no editing key harms a random note", () => {
  const complaints: string[] = []
  for (let seed = first; seed < first + count; seed++) complaints.push(...complaintsInNote(seed, 10))
  expect(complaints.toSorted((a, b) => a.length - b.length)).toEqual([])
}, 3_600_000)
