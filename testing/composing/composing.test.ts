import {afterAll, beforeAll, expect, it} from "vitest"
import {type Method, protocolMethod, realMethod} from "./methods"
import {countCompositions} from "./moment"
import {session} from "./sessions"

/** New ones with COMPOSING_SESSIONS=1000, from COMPOSING_SEED on; INPUT_METHOD=1 takes a real input method. */
const {COMPOSING_SESSIONS = "12", COMPOSING_SEED = "1", INPUT_METHOD} = process.env

let method: Method

beforeAll(async () => {
  method = await (INPUT_METHOD ? realMethod() : protocolMethod())
  // Pictures of the notes.
  const body =
    '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"><rect width="30" height="20"/></svg>'
  await method.page.route("**/c.svg", route => route.fulfill({contentType: "image/svg+xml", body}))
  await countCompositions(method.page)
})
afterAll(() => method?.close())

it("composes where the caret is, and changes nothing else", async () => {
  const faults: string[] = []
  const first = Number(COMPOSING_SEED)
  for (let seed = first; seed < first + Number(COMPOSING_SESSIONS); seed++) {
    const fault = await session(method, seed)
    if (fault) faults.push(fault)
  }
  expect(faults.toSorted((a, b) => a.length - b.length)).toEqual([])
}, 3_600_000)
