/*
 * Breaks one mounted component of a running workbench through its Pinia state, then checks that a
 * notice appears, that typing still reaches the document and that no fatal overlay covers the
 * window.
 */
import {expect, it} from "vitest"
import {expectReports} from "../../testing/page-reports"
import {startWorkbench} from "../../testing/workbench"

it("lets the user write on beside a broken part of the window", async () => {
  const workbench = await startWorkbench({files: {"a.md": "note"}})
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  // The application's error handler logs under this prefix, so the report is announced before the
  // component breaks.
  expectReports(/^\[component error\]/)
  await page.evaluate(() => {
    const root = document.querySelector("#app") as unknown as {__vue_app__: import("vue").App}
    const {$pinia} = root.__vue_app__.config.globalProperties
    $pinia.state.value["extension-tabs"]!.openIds = 5 // the row of tabs can't show this
  })
  await page.locator(".wb-toast.notice", {hasText: "A part of the window has failed"}).first().waitFor()
  await page.keyboard.type(" goes on")
  await workbench.holds("a.md", "note goes on")
  expect(await page.locator("#fatal-error-overlay").count()).toBe(0)
})
