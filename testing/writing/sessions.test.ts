import {expect, it} from "vitest"
import {type Fault, session} from "./sessions"

/** New ones with WRITING_SESSIONS=10000, from WRITING_SEED on. */
const count = Number(process.env.WRITING_SESSIONS ?? 170)
const first = Number(process.env.WRITING_SEED ?? 17)

it("edits do what a person expects", () => {
  const faults: Fault[] = []
  for (let seed = first; seed < first + count; seed++) {
    const fault = session(seed)
    if (fault) faults.push(fault)
  }
  const report = faults
    .toSorted((a, b) => a.before.length - b.before.length)
    .map(({seed, edit, complaint, before, after}) => `${seed} ${edit}: ${complaint}\n${before}\n=>\n${after}`)
  expect(report).toEqual([])
}, 3_600_000)
