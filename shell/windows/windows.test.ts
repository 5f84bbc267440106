import {afterAll, beforeAll, expect, it} from "vitest"
import {type RunningApplication, startApplication} from "../../testing/application"

let application: RunningApplication
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application?.stop())

it("shows a page", async () => {
  const page = await application.page("app/index.html")
  expect(page.url()).toMatch(/^file:/)
  console.log(application.output)
})
