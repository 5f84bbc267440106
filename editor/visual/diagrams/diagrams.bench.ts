/*
 * Measures in a real browser how long a note of diagrams and formulas takes from opening to the
 * first typed letter, once with them drawn and once with them left as source. A page server and
 * Chromium run for the length of it and are closed even when a round fails. What is reported is
 * the ratio of the two medians, which depends less on the machine than a time would.
 */
import {chromium} from "playwright-core"
import type {} from "../../../dev/visual/main"
import {findBrowser} from "../../../scripts/prepare.mjs"
import {report} from "../../../testing/bench"
import {startPageServer} from "../../../testing/page-server"

const rounds = 15
const diagrams = [
  ["mermaid", "graph TD\n  A --> B"],
  ["graphviz", "digraph { a -> b }"],
  ["flowchart", "a=>start: A\nb=>end: B\na->b"],
  ["abc", "X:1\nK:C\nCDEF|"],
] as const
const blocks = Array.from({length: 70}, (_, number) => {
  const [language, source] = diagrams[number % diagrams.length]!
  // Two of every seven blocks are diagrams: 70 blocks make ten sevens, hence 20 diagrams and 50
  // formulas.
  const isDiagram = number % 7 < 2
  return isDiagram ? `\`\`\`${language}\n${source}\n\`\`\`` : `$$\n\\frac{${number}}{2}\n$$`
})
const note = blocks.map((block, number) => `Paragraph ${number}\n\n${block}`).join("\n\n")

const pages = await startPageServer()
const browser = await chromium.launch({executablePath: findBrowser()})
try {
  const page = await browser.newPage({viewport: {width: 1000, height: 800}})
  await page.goto(`${pages.url}dev/visual/index.html`)
  await page.waitForFunction(() => "visual" in window)

  /** The time from opening the note to the first typed letter on the screen. */
  const openAndType = (isDrawn: boolean) =>
    page.evaluate(
      async ([note, isDrawn]) => {
        const {view} = visual
        const off = {
          special: {enabled: false, items: {}},
          extended: {enabled: true, items: {math: false}},
        }
        visual.setContent("")
        visual.updatePreferences({syntaxOptions: (isDrawn ? {} : off) as object})
        await new Promise(resolve => setTimeout(resolve, 200))
        const start = performance.now()
        visual.setContent(note)
        view.focus()
        await new Promise(requestAnimationFrame)
        view.dispatch({changes: {from: 0, insert: "a"}, userEvent: "input.type"})
        await new Promise(requestAnimationFrame)
        // Frame callbacks run before the paint, so a task after it is awaited to count the
        // painting too.
        await new Promise(resolve => setTimeout(resolve))
        return performance.now() - start
      },
      [note, isDrawn] as const,
    )

  const times = {drawn: [] as number[], source: [] as number[]}
  // A first run whose time is dropped, so that loading once doesn't count.
  await openAndType(true)
  // In turn, so that a busy machine slows both alike.
  for (let round = 0; round < rounds; round++) {
    times.drawn.push(await openAndType(true))
    times.source.push(await openAndType(false))
  }
  // The median: 15 >> 1 is 7, the middle of the sorted times.
  const [drawn, source] = [times.drawn, times.source].map(
    values => values.toSorted((a, b) => a - b)[rounds >> 1]!,
  )
  report(
    "the first letter in a note with 20 diagrams and 50 formulas",
    drawn! / source!,
    1.3,
    `${drawn!.toFixed(0)} ms, as source ${source!.toFixed(0)} ms`,
  )
} finally {
  await browser.close()
  await pages.close()
}
