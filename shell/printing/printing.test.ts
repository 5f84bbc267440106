/*
 * Prints through a real browser and judges the outcome by page count or error. One document is
 * full of scripts that would add pages or loop for ever, the other never finishes loading. The
 * files that the tests need lie in one temporary folder, made before the first of them.
 */
import {execFileSync} from "node:child_process"
import {mkdtemp, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {pathToFileURL} from "node:url"
import {beforeAll, expect, it} from "vitest"
import {findBrowser} from "../../scripts/prepare.mjs"
import {BrowserPrinting} from "./printing"

const options = () => ({program: findBrowser()!, name: "Print test", locale: "en", blankPage: "about:blank"})
let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "print-test-"))
})

/** How many pages a printed document has tells what became of it: its text is compressed. */
const pageCount = (pdf: Uint8Array) =>
  Buffer.from(pdf)
    .toString("latin1")
    .match(/\/Type \/Page\b/g)?.length

it("prints what a document says and never runs its scripts", async () => {
  const secret = join(folder, "secret.txt")
  await writeFile(secret, "secret")
  const addPage = `<p style="break-before: page">ran`
  const scripts = `<script>document.write('${addPage}'); for (;;) {}</script>
    <img src="x:" onerror="document.body.innerHTML += '${addPage}'">
    <iframe sandbox="allow-scripts" srcdoc="<script>for (;;) {}</script>"></iframe>
    <script type="module">
      document.body.innerHTML += '${addPage}' + await (await fetch("${pathToFileURL(secret)}")).text()
    </script>`
  // The one break in the text itself gives two pages. A script that ran would add a third or loop
  // without end, so a count of 2 shows that none did.
  const pdf = await new BrowserPrinting(options).toPdf({
    html: `<p>one<p style="break-before: page">two${scripts}`,
  })
  expect(pageCount(pdf)).toBe(2)
})

it.skipIf(process.platform === "win32")("gives up after its time, and its browser with it", async () => {
  const pipe = join(folder, "endless.html")
  // Nobody writes to this pipe, so the document never arrives. The 1500 ms run out before the 10
  // seconds that printing grants a document, and the error is that of the overall limit.
  execFileSync("mkfifo", [pipe])
  await expect(new BrowserPrinting(options, 1500).toPdf({file: pipe})).rejects.toThrow("timeout")
})
