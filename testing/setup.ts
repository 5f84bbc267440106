import {afterAll, afterEach, beforeEach} from "vitest"
import {cleanUp, countCleanUps} from "./clean-up"
import {judgeReports} from "./page-reports"

/** A worker of the test run ends with it: alone it would go on starting applications. */
process.once("disconnect", () => process.exit())

let fromBefore = 0
beforeEach(() => {
  fromBefore = countCleanUps()
})
afterEach(async () => {
  await cleanUp(fromBefore)
  judgeReports()
})
afterAll(async () => {
  await cleanUp()
  judgeReports()
})
