/*
 * Makes one page report errors in several ways and checks which of them judgeReports names when it
 * throws. An error from before the collecting must be among them, a warning must not.
 */
import {expect, it} from "vitest"
import {openPage} from "./browser"
import {collectReports, expectReports, judgeReports} from "./page-reports"

it("hears of every error in a page, but for those that a test expects", async () => {
  const page = await openPage("dev/hello/index.html")
  await page.setContent(`<meta http-equiv="Content-Security-Policy" content="default-src 'none'">`)
  await page.evaluate(() => console.error("from before"))
  await collectReports(page.context())
  await page.evaluate(
    () =>
      new Promise<void>(resolve => {
        console.warn("a warning")
        console.error("with its object:", new Error("the object"))
        Promise.reject(new Error("unhandled"))
        setTimeout(() => {
          // The page's policy makes the line below throw, so the end of the wait has to be
          // scheduled before it.
          setTimeout(resolve)
          // What the protocol itself evaluates is free of the page's policy.
          new Function("")
        })
      }),
  )
  // If judgeReports doesn't throw, this stays empty and the first check below fails.
  let heard = ""
  try {
    judgeReports()
  } catch (error) {
    heard = String(error)
  }
  for (const report of ["from before", "with its object: Error: the object", "unhandled", "unsafe-eval"])
    expect(heard).toContain(report)
  expect(heard).not.toContain("a warning")

  // The judgement above has emptied the list, so only the next error is left in it. Reports begin
  // with the message's text, which is why the pattern can be anchored at the start.
  expectReports(/^known/)
  await page.evaluate(() => console.error("known, and named before"))
  await page.context().close()
})
