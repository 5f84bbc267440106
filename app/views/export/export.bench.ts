/*
 * Times exports in a running workbench in two comparisons: a PDF export against the mere printing
 * of a finished page, and a note full of links against one without. The steps depend on their
 * order: the HTML export of the first note makes the page that the bare printing reads. `exportAs`
 * waits until its file exists, so files of earlier exports have to be removed, or the wait would
 * end at once.
 */
import {rm, stat, writeFile} from "node:fs/promises"
import {setTimeout as sleep} from "node:timers/promises"
import {findBrowser} from "../../../scripts/prepare.mjs"
import {BrowserPrinting} from "../../../shell/printing/printing"
import {compare, Took} from "../../../testing/bench"
import {startWorkbench} from "../../../testing/workbench"

/** An uncompressed picture of 400 by 300 points. */
function picture(seed: number): Uint8Array {
  const [width, height] = [400, 300]
  // 54 bytes of headers, then three for each point. A row takes 400 * 3 = 1200 bytes, a multiple
  // of four, so it needs no filling at its end.
  const bytes = Buffer.alloc(54 + width * height * 3)
  bytes.write("BM")
  bytes.writeUInt32LE(bytes.length, 2)
  bytes.writeUInt32LE(54, 10)
  bytes.writeUInt32LE(40, 14)
  bytes.writeInt32LE(width, 18)
  bytes.writeInt32LE(height, 22)
  bytes.writeUInt16LE(1, 26)
  bytes.writeUInt16LE(24, 28)
  // The seed makes the pictures differ. A byte keeps the lowest eight bits: the first one for seed
  // 3 is 54 * 3 >> 5 = 5.
  for (let at = 54; at < bytes.length; at++) bytes[at] = (at * seed) >> 5
  return bytes
}

const numbers = Array.from({length: 20}, (_, index) => index + 1)
const paragraph = "Some *text* with **bold** words, `code` and [a link](https://example.com).\n\n"
/**
 * `repeat` drops the fraction: 10,000 / 76 gives 131 paragraphs or 9,956 letters, and twenty
 * chapters make about 200 KB.
 */
const chapter = (number: number) =>
  `## Chapter ${number}\n\n![](${number}.bmp)\n\n${paragraph.repeat(10_000 / paragraph.length)}`

const lines = (link: string) => `Some words, ${link} and more of them.\n\n`.repeat(10_000)

const workbench = await startWorkbench({
  files: {
    "a.md": numbers.map(chapter).join(""),
    "linked.md": lines("[a link](a.md#chapter-1)"),
    "plain.md": lines("`some code`, *not*"),
  },
})
for (const number of numbers) await writeFile(workbench.path(`${number}.bmp`), picture(number))
await workbench.open("a.md")
const {page, application} = workbench

/** Exports the note and answers how long it took from the choice of the file on. */
async function exportAs(label: string, name: string) {
  await page.getByRole("button", {name: "Export", exact: true}).click()
  await page.getByRole("menuitem", {name: label}).click()
  const dialog = await application.page("dialog.html")
  // The clock starts when the dialog is there, so a page that is built before the dialog isn't
  // counted here.
  const start = performance.now()
  await dialog.getByRole("button", {name: "Save", exact: true}).click()
  while (!(await stat(workbench.path(name)).catch(() => undefined))) await sleep(20)
  return new Took(performance.now() - start)
}

await exportAs("Export HTML", "a.html")
const options = {program: findBrowser()!, name: "Printing", locale: "en", blankPage: "about:blank"}
const printing = new BrowserPrinting(() => options)

await compare({
  name: "exporting a note of 200 KB with 20 pictures as PDF, against printing the finished page",
  ours: () => exportAs("Export PDF", "a.pdf"),
  bare: () => printing.toPdf({file: workbench.path("a.html")}),
  after: () => rm(workbench.path("a.pdf"), {force: true}),
  limit: 2,
  rounds: 3,
})

const pages = ["linked.html", "plain.html"]
/** With the page's making, which comes before the choice of the file. */
async function exportNote(name: string) {
  await workbench.open(`${name}.md`)
  // Opening the note isn't counted, but the way through the menu is.
  const start = performance.now()
  await exportAs("Export HTML", `${name}.html`)
  return new Took(performance.now() - start)
}
await compare({
  name: "exporting a note with 10,000 links to a file, against one without links",
  ours: () => exportNote("linked"),
  bare: () => exportNote("plain"),
  after: () => Promise.all(pages.map(page => rm(workbench.path(page), {force: true}))),
  limit: 2,
  rounds: 3,
})
await workbench.dispose()
