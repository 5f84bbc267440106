// @vitest-environment jsdom
import {expect, it} from "vitest"
import {faultsEverywhere} from "./everywhere"
import {report} from "./faults"

/** All of them with PASTE_SHARE=1, which takes long; others of one out of many with PASTE_SEED. */
const share = Number(process.env.PASTE_SHARE ?? 2000)
const first = Number(process.env.PASTE_SEED ?? 0)

it("what is copied arrives whole, wherever it is pasted", () => {
  expect(report(faultsEverywhere(share, first))).toEqual([])
}, 3_600_000)
