/*
 * Measures how long a typed key takes in notes of 1 and 10 MB, and reports it relative to the bare
 * framework. For each size, three pages stay open side by side and get the same words in turn;
 * their times are then compared at the median and the 99th percentile. The longest indexing task
 * of the visual page is reported as well.
 */
import {chromium} from "playwright-core"
import type {} from "../../dev/editor/bench"
import {findBrowser} from "../../scripts/prepare.mjs"
import {report} from "../../testing/bench"
import {startPageServer} from "../../testing/page-server"

const text = "plain words that somebody types into a long note ".repeat(5).slice(0, 200)
const shares: [name: string, share: number][] = [
  ["median", 0.5],
  ["99th percentile", 0.99],
]
/**
 * Sorts a copy. Of 200 values, the median is the one at index 100 and the 99th percentile the one
 * at 198, the second largest.
 */
const at = (values: number[], share: number) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * share)]!

const pages = await startPageServer()
const browser = await chromium.launch({executablePath: findBrowser()})

/** Opens a long note in a page of its own: in the editor, or without a mode in the bare framework. */
async function openNote(megabytes: number, mode?: string) {
  const page = await browser.newPage({viewport: {width: 1000, height: 900}})
  // Without a mode the spread adds nothing, so the address carries the size alone.
  const parameters = new URLSearchParams({megabytes: String(megabytes), ...(mode && {mode})})
  await page.goto(`${pages.url}dev/editor/bench.html?${parameters}`)
  await page.waitForFunction(() => "editorSpeed" in window)
  await page.evaluate(() => editorSpeed.start())
  return page
}

try {
  for (const megabytes of [1, 10]) {
    const sides = {
      bare: await openNote(megabytes),
      source: await openNote(megabytes, "source"),
      visual: await openNote(megabytes, "visual"),
    }
    const times = {bare: [] as number[], source: [] as number[], visual: [] as number[]}
    const names = Object.keys(sides) as (keyof typeof sides)[]
    // In turn, so that a busy machine slows all alike.
    for (const word of text.split(/(?<= )/))
      for (const name of names) {
        // Browsers may throttle a page that lies behind another, which would distort its times.
        await sides[name].bringToFront()
        times[name].push(...(await sides[name].evaluate(word => editorSpeed.type(word), word)))
      }
    for (const mode of ["source", "visual"] as const)
      for (const [name, share] of shares) {
        const [ours, bare] = [at(times[mode], share), at(times.bare, share)]
        const note = `${ours.toFixed(1)} ms, bare ${bare.toFixed(1)} ms`
        report(`a key in ${megabytes} MB, ${mode} mode, ${name}`, ours / bare, 1.5, note)
      }
    const indexing = await sides.visual.evaluate(() => editorSpeed.indexed())
    report(`longest task of the index in ${megabytes} MB, in ms`, Math.max(...indexing), 50)
    for (const name of names) await sides[name].close()
  }
} finally {
  // Reached after a failed measurement too, so no browser process is left running.
  await browser.close()
  await pages.close()
}
