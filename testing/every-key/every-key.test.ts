import {describe, expect, it} from "vitest"
import {complaintsAbout} from "./run"
import {written} from "./texts"

/** Over how many of the next caret places selections go as well: all take a minute. */
const reach = Number(process.env.KEYS_REACH ?? 0)

describe.each(["linux", "mac"] as const)("no editing key harms what it has no business with: %s", system => {
  it.each(Object.entries(written))(
    "%s",
    (_name, text) => expect(complaintsAbout(text, system, reach)).toEqual([]),
    3_600_000,
  )
})
