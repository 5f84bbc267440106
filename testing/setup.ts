import {afterAll, afterEach, beforeEach} from "vitest"
import {cleanUp, countCleanUps} from "./clean-up"

/** A worker of the test run ends with it: alone it would go on starting applications. */
process.once("disconnect", () => process.exit())

let fromBefore = 0
beforeEach(() => {
  fromBefore = countCleanUps()
})
afterEach(() => cleanUp(fromBefore))
afterAll(() => cleanUp())
