/*
 * Types the same words into a bare table page and into one opened with "?ours", then reports how
 * their median times compare and the slowest time of the latter.
 */
import {chromium} from "playwright-core"
import type {} from "../../../dev/tables/bench"
import {findBrowser} from "../../../scripts/prepare.mjs"
import {median, report} from "../../../testing/bench"
import {startPageServer} from "../../../testing/page-server"

const text = "words that somebody types into a cell of a large table, one after the other"

const pages = await startPageServer()
const browser = await chromium.launch({executablePath: findBrowser()})

async function openTable(parameters: string) {
  const page = await browser.newPage({viewport: {width: 1000, height: 900}})
  await page.goto(`${pages.url}dev/tables/bench.html${parameters}`)
  // The page's own script may define this global only after the page has loaded.
  await page.waitForFunction(() => "tableSpeed" in window)
  await page.evaluate(() => tableSpeed.start())
  return page
}

try {
  const sides = {bare: await openTable(""), ours: await openTable("?ours")}
  const times = {bare: [] as number[], ours: [] as number[]}
  // In turn, so that a busy machine slows both alike.
  for (const word of text.split(/(?<= )/))
    for (const side of ["bare", "ours"] as const) {
      // Browsers hold back the frames and timers of a page in the background, which would distort
      // its times.
      await sides[side].bringToFront()
      // The callback runs in the page and can't see this loop's variables, so the word is handed
      // over as an argument.
      times[side].push(...(await sides[side].evaluate(word => tableSpeed.type(word), word)))
    }
  const [ours, bare] = [median(times.ours), median(times.bare)]
  const note = `${ours.toFixed(1)} ms, bare ${bare.toFixed(1)} ms`
  // A ratio depends less on the machine than plain times do: 12 ms against 6 ms gives 2, and so
  // does 24 against 12.
  report("a key in a table of 300 × 6 cells, median", ours / bare, 3, note)
  report("the slowest key in it, in ms", Math.max(...times.ours), 50)
} finally {
  await browser.close()
  await pages.close()
}
