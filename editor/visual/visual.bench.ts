/*
 * Measures how fast the visual editor is in a browser, with a bare editor beside it for typing. It
 * starts a page server, opens the bench page and waits for its global "speed", through which the
 * steps run: typing, scrolling, folding and moving the caret. They share one page and run in turn,
 * and the results go to report.
 */
import {chromium} from "playwright-core"
import type {} from "../../dev/visual/bench"
import {findBrowser} from "../../scripts/prepare.mjs"
import {report} from "../../testing/bench"
import {startPageServer} from "../../testing/page-server"

const keys = 200
/**
 * "plain word" has exactly ten characters, so a larger batch would still type only ten.
 */
const batch = 10

const pages = await startPageServer()
const browser = await chromium.launch({executablePath: findBrowser()})
try {
  const page = await browser.newPage({viewport: {width: 1000, height: 1450}})
  await page.goto(`${pages.url}dev/visual/bench.html`)
  await page.waitForFunction(() => "speed" in window)

  const times = await page.evaluate(
    async ([keys, batch]) => {
      const {note, placeCaret, type} = speed
      const middle = note.indexOf(" with **strong**", note.length / 2)
      const times = {ours: [] as number[], bare: [] as number[]}
      const sides = ["ours", "bare"] as const
      for (const side of sides) {
        placeCaret(side, middle)
        // These times are dropped, so that the cost of the first keys doesn't count.
        await type(side, "warm up ")
      }
      // In turn, so that a busy machine slows both alike.
      for (let typed = 0; typed < keys; typed += batch)
        for (const side of sides) times[side].push(...(await type(side, "plain word".slice(0, batch))))
      return times
    },
    [keys, batch] as const,
  )
  // Picks from a sorted copy: of 200 times, a share of 0.5 takes index 100 and 0.99 takes index
  // 198, the second longest. The share must stay below 1.
  const at = (values: number[], share: number) =>
    values.toSorted((a, b) => a - b)[Math.floor(values.length * share)]!
  for (const [name, share] of [
    ["median", 0.5],
    ["99th percentile", 0.99],
  ] as const) {
    const [ours, bare] = [at(times.ours, share), at(times.bare, share)]
    report(
      `a key in a 1 MB note, ${name}`,
      ours / bare,
      2,
      `${ours.toFixed(1)} ms, bare ${bare.toFixed(1)} ms`,
    )
  }

  // The fastest of several passes at each place: what other programs do to a frame doesn't count.
  const passes = await page.evaluate(async () => [
    await speed.scrollThrough("ours", 300),
    await speed.scrollThrough("ours", 300),
    await speed.scrollThrough("ours", 300),
  ])
  // Takes the shortest time of each step first and the longest of those afterwards: 20, 60 and 25
  // ms at one step count as 20. The passes have to have equally many steps.
  const frames = passes[0]!.frames.map((_, step) => Math.min(...passes.map(pass => pass.frames[step]!)))
  report("scrolling through, longest frame in ms", Math.max(...frames), 50)
  report("lines in the page while scrolling", Math.max(...passes.map(pass => pass.mostLines)), 399)

  const folds = await page.evaluate(async () => {
    speed.placeCaret("ours", speed.note.indexOf("Section 10000"))
    await new Promise(resolve => setTimeout(resolve, 500))
    const times: number[] = []
    for (let round = 0; round < 9; round++) times.push(await speed.toggleSection())
    return times
  })
  // Of the nine rounds this takes index 4, the median.
  report("folding a section of a 1 MB note in ms", at(folds, 0.5), 50)

  const changes = await page.evaluate(async () => {
    const {views, note, placeCaret, countChanges} = speed
    // Three letters into "Paragraph"; the four moves below end seven letters in, still inside the
    // word.
    const word = note.indexOf("Paragraph 500 ") + 3
    placeCaret("ours", word)
    await new Promise(resolve => setTimeout(resolve, 300))
    return countChanges("ours", () => {
      for (let step = 1; step < 5; step++)
        views.ours.dispatch({selection: {anchor: word + step}, userEvent: "select"})
    })
  })
  report("changes in the page while the caret moves within a word", changes, 0)
} finally {
  // Runs after a failure too, so that neither the browser nor the server is left behind.
  await browser.close()
  await pages.close()
}
