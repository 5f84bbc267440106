import {chromium} from "playwright-core"
import {findBrowser} from "../../scripts/prepare.mjs"
import {report} from "../../testing/bench"
import {startPageServer} from "../../testing/pageServer"

const text = "plain words that somebody types into a long note ".repeat(5).slice(0, 200)
const shares: [name: string, share: number][] = [
  ["median", 0.5],
  ["99th percentile", 0.99],
]
const at = (values: number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * share)]!

const pages = await startPageServer()
const browser = await chromium.launch({executablePath: findBrowser()})
try {
  for (const megabytes of [1, 10])
    for (const mode of ["source", "visual"]) {
      const page = await browser.newPage({viewport: {width: 1600, height: 900}})
      await page.goto(`${pages.url}dev/editor/bench.html?megabytes=${megabytes}&mode=${mode}`)
      await page.waitForFunction(() => "editorSpeed" in window)
      await page.evaluate(() => editorSpeed.indexed())
      const times = await page.evaluate(text => editorSpeed.type(text), text)
      for (const [name, share] of shares) {
        const [ours, bare] = [at(times.ours, share), at(times.bare, share)]
        const note = `${ours.toFixed(1)} ms, bare ${bare.toFixed(1)} ms`
        report(`a key in ${megabytes} MB, ${mode} mode, ${name}`, ours / bare, 1.5, note)
      }
      const indexing = await page.evaluate(() => editorSpeed.indexed())
      report(`longest task of the index in ${megabytes} MB, in ms`, Math.max(...indexing), 50)
      await page.close()
    }
} finally {
  await browser.close()
  await pages.close()
}
