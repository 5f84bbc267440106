/*
 * Opens a benchmark page in a browser and, for each place that the page lists, reports the median
 * time of Enter beside that of a bare newline.
 */
import {chromium} from "playwright-core"
import {findBrowser} from "../../scripts/prepare.mjs"
import {report} from "../../testing/bench"
import {startPageServer} from "../../testing/page-server"

const rounds = 21
/**
 * With 21 rounds, index 21 >> 1 = 10 is the middle of the sorted times, so a few slow outliers
 * don't shift the result.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

const pages = await startPageServer()
const browser = await chromium.launch({executablePath: findBrowser()})
try {
  const page = await browser.newPage({viewport: {width: 1600, height: 900}})
  await page.goto(`${pages.url}dev/typing/bench.html`)
  await page.waitForFunction(() => "enterSpeed" in window)
  for (const place of await page.evaluate(() => enterSpeed.places)) {
    const times = await page.evaluate(([place, rounds]) => enterSpeed.measure(place, rounds), [
      place,
      rounds,
    ] as const)
    const [ours, bare] = [median(times.ours), median(times.bare)]
    const note = `ms; ${(ours / bare).toFixed(1)} × the bare newline, ${bare.toFixed(1)} ms`
    report(`Enter in ${place}, in ms`, ours, 50, note)
  }
} finally {
  await browser.close()
  await pages.close()
}
