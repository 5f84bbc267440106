import {expect, it} from "vitest"
import {openPage} from "./browser"

it("builds and shows a page", async () => {
  const page = await openPage("dev/hello/index.html?x=1")
  await page.waitForSelector("h1[data-ready]")
  expect(await page.evaluate(() => location.search)).toBe("?x=1")
})
