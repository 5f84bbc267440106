import type {Page} from "playwright-core"
import {report} from "../../../testing/bench"
import {startWorkbench} from "../../../testing/workbench"

const part = `## A heading

Some *text* and **more of it** with \`code\`, ==marks== and [a link](b.md).

| a | b |
| - | - |
| 1 | 2 |

\`\`\`js
const a = 1
\`\`\`

`
const workbench = await startWorkbench({files: {"long.md": part.repeat(1_000_000 / part.length)}})
const {page} = workbench
await workbench.open("long.md")

/** Chooses a theme in the application's menu, and answers the longest task until the page is quiet again. */
async function longestTask(page: Page, theme: string): Promise<number> {
  await page.getByRole("button", {name: "Folivant"}).click()
  await page.getByRole("menuitem", {name: "Theme"}).hover()
  const entry = page
    .getByRole("menuitemcheckbox", {name: theme})
    .or(page.getByRole("menuitem", {name: theme}))
  await entry.waitFor()
  const tasks = await page.evaluateHandle(() => {
    const times = [0]
    new PerformanceObserver(list => times.push(...list.getEntries().map(({duration}) => duration))).observe({
      type: "longtask",
    })
    return times
  })
  await entry.click()
  await page.evaluate(() => new Promise(resolve => requestIdleCallback(() => setTimeout(resolve, 300))))
  return tasks.evaluate(times => Math.max(...times))
}

for (const theme of ["GitHub Dark", "Theme: Academic", "GitHub Light"]) {
  const longest = await longestTask(page, theme)
  report(
    `the longest task while the theme becomes "${theme}", with a note of 1 MB, against 100 ms`,
    longest / 100,
    1,
  )
}
await workbench.dispose()
