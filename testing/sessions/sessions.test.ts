// A writer around whom all sorts of things happen. Between two of them they type a word that occurs once; what counts is
// where it stands then. SEEDS="5 6 7" WORDS=100 npm test -- testing/sessions runs other sessions, or longer ones.
import {expect, it} from "vitest"
import {randomBy} from "../random"
import {acts} from "./acts"
import {Writer} from "./writer"

const {SEEDS = "1 2", WORDS = "25"} = process.env

/** A word that stood elsewhere, or a proposal that a key has accepted. */
interface Fault {
  after: string
  expected: string
  found: string
}

async function session(seed: number): Promise<Fault[]> {
  const random = randomBy(seed)
  const names = Object.keys(acts)
  const faults: Fault[] = []
  const writer = await Writer.start()
  try {
    for (let count = 1; count <= Number(WORDS); count++) {
      const after = random.pick(names)
      await acts[after]!(writer, random)
      const found = await writer.type(`q${count}z`)
      if (found !== writer.place) faults.push({after, expected: writer.place, found})
      else if (await writer.accepted()) faults.push({after, expected: "no proposal accepted", found})
      await writer.tidy()
    }
  } finally {
    await writer.workbench.dispose()
  }
  return faults
}

it.each(SEEDS.split(" "))(
  "words stand where they were typed, in session %s",
  {timeout: 600_000},
  async seed => {
    expect(await session(Number(seed))).toEqual([])
  },
)
