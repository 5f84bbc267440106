/*
 * Measures how long the page is blocked when another theme is chosen while a long note is open. An
 * observer inside the page records the longest task, and the loop empties that record before each
 * click, so that the work of opening the menu doesn't count.
 */
import {createLongNote} from "../../../dev/speed/long-note"
import {report} from "../../../testing/bench"
import {startWorkbench} from "../../../testing/workbench"

const workbench = await startWorkbench({files: {"long.md": createLongNote(1_000_000)}})
const {page} = workbench
await workbench.open("long.md")

const tasks = await page.evaluateHandle(() => {
  const seen = {longest: 0, last: performance.now()}
  new PerformanceObserver(list => {
    seen.longest = Math.max(seen.longest, ...list.getEntries().map(({duration}) => duration))
    seen.last = performance.now()
  }).observe({type: "longtask"})
  return seen
})
/** Answers the longest task since the last call, once the page has been quiet for a while. */
async function longestTask(): Promise<number> {
  // Each long task moves `last` forward, so this ends only after 1.5 seconds without one.
  await page.waitForFunction(seen => performance.now() - seen.last > 1500, tasks)
  return tasks.evaluate(seen => {
    const {longest} = seen
    Object.assign(seen, {longest: 0, last: performance.now()})
    return longest
  })
}

// The first theme comes again at the end, when it has already been used once.
for (const theme of ["GitHub Dark", "GitHub Light", "Theme: Academic", "GitHub Dark"]) {
  await page.getByRole("button", {name: "Folivant"}).click()
  await page.getByRole("menuitem", {name: "Theme"}).hover()
  const entry = page.getByRole("menu").last().getByText(theme, {exact: true})
  await entry.waitFor()
  await longestTask()
  await entry.click()
  report(`longest task while "${theme}" comes to a 1 MB note, in ms`, await longestTask(), 100)
}
await workbench.dispose()
