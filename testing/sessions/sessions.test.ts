// A writer around whom all sorts of things happen. Between two of them they type a word that occurs once; what counts is
// where it stands then. SEEDS="5 6 7" WORDS=100 npm test -- testing/sessions runs other sessions, or longer ones.
import {expect, it} from "vitest"
import {randomBy} from "../random"
import {acts} from "./acts"
import {Writer} from "./writer"

const {SEEDS = "41 42", WORDS = "25"} = process.env

/** A word that stood elsewhere, a proposal that a key has accepted, or something that couldn't be done. */
interface Fault {
  /** The last things that happened before. */
  after: string[]
  expected: string
  found: string
}

async function session(seed: number): Promise<Fault[]> {
  const random = randomBy(seed)
  const names = Object.keys(acts)
  const happened: string[] = []
  const faults: Fault[] = []
  const writer = await Writer.start()
  const expectSame = (expected: string, found: string) => {
    if (found !== expected) faults.push({after: happened.slice(-4), expected, found})
  }
  try {
    for (let count = 1; count <= Number(WORDS); count++) {
      const name = random.pick(names)
      happened.push(name)
      const failure = await acts[name]!(writer, random).then(
        () => "",
        error => String(error).split("\n")[0]!,
      )
      expectSame("", failure)
      if (!failure) expectSame(writer.place, await writer.type(`q${count}z`))
      expectSame("0 accepted", `${await writer.accepted()} accepted`)
      await writer.tidy()
    }
  } finally {
    await writer.workbench.dispose()
  }
  return faults
}

it.each(SEEDS.split(" "))(
  "words stand where they were typed, in session %s",
  {timeout: 60_000 + Number(WORDS) * 30_000},
  async seed => {
    expect(await session(Number(seed))).toEqual([])
  },
)
