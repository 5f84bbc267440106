/*
 * Exports notes through the menu of a running workbench, and reads what was written or the message
 * that appears instead. All tests share one workbench and its folder, filled once before them, so
 * each export needs a note whose output no other test waits for. `exportAs` only starts an export
 * and answers its dialog; `written` then tries to read the file until its content is accepted.
 */
import {readFile, writeFile} from "node:fs/promises"
import {pathToFileURL} from "node:url"
import {unzipSync} from "fflate"
import {beforeAll, expect, it} from "vitest"
import {openPage} from "../../../testing/browser"
import {expectReports} from "../../../testing/page-reports"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

const picture =
  "iVBORw0KGgoAAAANSUhEUgAAAAoAAAAKCAYAAACNMs+9AAAAFUlEQVR42mP8z8BQz0AEYBxVSF+FABJADveWkH6oAAAAAElFTkSuQmCC"
/**
 * The line ends are CRLF, so that the archive shows whether packing leaves them alone. The link in
 * the code block only looks like one and must stay as it is. Of the tables, the first needs 12 + 3
 * and 6 + 3 letters, 24 in all, and fits; the second needs 9 * (12 + 3) = 135, more than the 90 of
 * a wide one, and is divided.
 */
const text = [
  "---\r\ntitle: A\r\n---",
  "# Grüße 你好",
  "![pic](<a (1).png>) [same](<a (1).png> 'A title') [next](b.md#part) [web](https://example.com)",
  '![alone](<a (1).png> "A caption")',
  "$x^2$",
  "> [!NOTE]\r\n> An alert",
  "Text[^1]\r\n\r\n[^1]: Small print",
  "- [x] done\r\n  - [ ] open",
  "```js\r\nlet code = '[code](b.md)'\r\n```",
  "```{js}\r\nlet plain\r\n```",
  "| Module | Number |\r\n| --- | --- |\r\n| Optimization | <p>1</p><p>2</p> |",
  `${"| Optimization ".repeat(9)}|\r\n${"| --- ".repeat(9)}|`,
].join("\r\n\r\n")

const drawing = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="6"><rect width="8" height="6" fill="${colour}" /></svg>`

/** Windows has no such names. */
const canAsk = process.platform !== "win32"

let workbench: Workbench
beforeAll(async () => {
  workbench = await startWorkbench({
    files: {
      "a.md": text,
      "pictures.md":
        "![[deep.svg|40x30]] ![](deep/deep.svg?raw=true) ![](deep/deep.svg?really) [[far]] [x](deep/far.md?plain=1#far)" +
        '\n\n<p><picture><source srcset="deep.svg"><img src="deep/deep.svg"></picture></p>',
      "deep/deep.svg": drawing("red"),
      ...(canAsk && {"deep/deep.svg?really": drawing("blue")}),
      "deep/far.md": "# far",
      "b.md": "# part",
      "long.md": `${"a\n\n".repeat(65_000)}\`\`\`js\n${"1,".repeat(65_000)}\n\`\`\``,
      "prose.md": "one\\\ntwo\n\n".repeat(160),
      "sub/B.md": "",
      "bad.md": "![](gone.png)",
      "bad2.md": "[x](gone%01)",
    },
  })
  await writeFile(workbench.path("a (1).png"), Buffer.from(picture, "base64"))
})

/** Exports the open note beside itself. */
async function exportAs(label: string) {
  const {page, application} = workbench
  await page.getByRole("button", {name: "Export", exact: true}).click()
  await page.getByRole("menuitem", {name: label}).click()
  await application.answerDialog("Save")
}

/** Waits for a file and for all of its content. */
const written = <Content>(name: string, read: (bytes: Uint8Array) => Content | false) =>
  workbench.application.until(async () => {
    try {
      // A reader asks for another try by answering `false` or by throwing, as `unzipSync` does
      // with half an archive.
      return read(await readFile(workbench.path(name)))
    } catch {
      return false // not yet, or only a part of it
    }
  })

it("makes a page that needs nothing else", async () => {
  await workbench.open("a.md")
  await exportAs("Export HTML")
  const html = await written("a.html", bytes => {
    const text = new TextDecoder().decode(bytes)
    // The closing tag comes last, so the page is complete once it is there.
    return text.includes("</html>") && text
  })
  // Without the head, no rule of the styles can match by chance what is looked for in the content.
  const article = html.slice(html.indexOf("<article"))
  expect(article).toContain(`src="data:image/png;base64,${picture}"`)
  expect(article).toContain(`href="${pathToFileURL(workbench.path("b.md"))}#part"`)
  // The picture that stands alone shows its title as a caption; the one among other things in a
  // line doesn't.
  expect(article.match(/(?<=>)[^<]*(?=<\/span><\/span><\/p>)/g)).toContain("A caption")
  expect(article).not.toContain(">A title<")
  expect(article).toMatch(/>Note\b/)
  expect(article).toMatch(/>1\.<\/span> Small print/)
  expect(article).toContain("YAML document properties")
  expect(article).toMatch(/<span class="qz-task-completed">done\s*<\/span>\s*<ul>/)
  expect(article).toMatch(/<span class="[^"]+">let<\/span> code/)
  // Names that mean no language on the page mean none here.
  expect(article).toContain(">let plain")
  // On paper, words are divided only where they have to be.
  expect(article.match(/(?<=<table)[^>]*/g)).toEqual(["", ' class="wide divided" style="--columns: 9;"'])
  const style = html.slice(0, html.indexOf("<article"))
  // Too long to be printed.
  expect(/font-family:\s*KaTeX_Main[^}]*url\(data:font\/woff2/.test(style)).toBe(true)
  // Neither addresses in the application's folder nor rules of its window come along.
  expect(/url\((?!["']?data:)/.test(style)).toBe(false)
  expect(/user-select:\s*none/.test(style)).toBe(false)

  const paper = await openPage("dev/visual/index.html", {viewport: {width: 794, height: 1123}})
  await paper.emulateMedia({media: "print"})
  await paper.goto(pathToFileURL(workbench.path("a.html")).href)
  // A ratio above 1 would mean that a table is wider than its room and gets cut off on paper.
  const widths = await paper
    .locator("table")
    .evaluateAll(tables => tables.map(table => table.scrollWidth / table.clientWidth))
  expect(widths).toEqual([1, 1])
  // The lines of a cell follow each other.
  const [first, second] = await paper
    .locator("td p")
    .evaluateAll(lines => lines.map(line => line.getBoundingClientRect()))
  expect(second!.top).toBeCloseTo(first!.bottom)
  expect(first!.height).toBeLessThan(32)
  await paper.context().close()
})

it("makes a page of the longest notes", async () => {
  await workbench.open("long.md")
  await exportAs("Export HTML")
  const html = await written("long.html", bytes => new TextDecoder().decode(bytes))
  // Each paragraph has to arrive, and each number of the code in a coloured span of its own.
  expect(html.match(/<p>a/g)).toHaveLength(65_000)
  expect(html.match(/<span class="[^"]+">1<\/span>/g)).toHaveLength(65_000)
})

// The note has 160 paragraphs of two lines. At sixteen to a page they fill ten pages; with room
// for only fifteen there would be eleven.
it("fills pages to their last line", async () => {
  await workbench.open("prose.md")
  await exportAs("Export PDF")
  const pages = await written("prose.pdf", bytes => {
    // Latin-1 makes one letter of each byte, so binary parts can't disturb the search.
    const text = Buffer.from(bytes).toString("latin1")
    // The `\b` leaves out `/Type /Pages`, the list of the pages, which would be counted as one
    // more.
    return text.trimEnd().endsWith("%%EOF") && text.match(/\/Type \/Page\b/g)!.length
  })
  // Sixteen paragraphs have room on each, if what parts them needs none at its end.
  expect(pages).toBe(10)
})

it("packs a note with the files that it links to, and changes nothing else in it", async () => {
  await workbench.open("a.md")
  await exportAs("Export Markdown")
  const archive = await written("a.zip", unzipSync)
  // The picture is named three times and packed once; the web address leads to no file and adds
  // nothing.
  expect(Object.keys(archive)).toEqual(["a.md", "assets/a (1).png", "assets/b.md"])
  const changed = text
    .replaceAll("<a (1).png>", "<assets/a (1).png>")
    .replace("(b.md#part)", "(assets/b.md#part)")
  expect(new TextDecoder().decode(archive["a.md"])).toBe(changed)

  // Written only now, because the full address needs the folder of the running workbench.
  await writeFile(workbench.path("full.md"), `[b](${pathToFileURL(workbench.path("b.md"))})`)
  await workbench.open("full.md")
  await exportAs("Export Markdown")
  const full = await written("full.zip", unzipSync)
  expect(new TextDecoder().decode(full["full.md"])).toBe("[b](assets/b.md)")
})

it("shows the pictures that the page shows, and leads where its links lead", async () => {
  await workbench.open("pictures.md")
  // While the browser takes the `<source>`, `currentSrc` differs from `src`. The export has to
  // wait until the picture comes from its own address.
  const isShown = (image: HTMLImageElement) => image.naturalWidth > 0 && image.currentSrc === image.src
  const last = workbench.page.locator(".markdown-wysiwyg picture img")
  await workbench.application.until(() => last.evaluate(isShown))
  await exportAs("Export HTML")
  const html = await written("pictures.html", bytes => new TextDecoder().decode(bytes))
  const red = `data:image/svg+xml;base64,${btoa(drawing("red"))}`
  const blue = `data:image/svg+xml;base64,${btoa(drawing("blue"))}`
  // In the order of the note: the embedded one, the one with `?raw=true`, which names no file and
  // loses its query, the one with `?really`, which is a file of its own where the system allows
  // such names, and the one in `<picture>`.
  expect(html.match(/(?<=<img[^>]*src=")[^"]*/g)).toEqual([red, red, canAsk ? blue : red, red])
  expect(html).not.toContain("<source")
  expect(html).toMatch(/<img alt="deep.svg"[^>]* width="40" height="30"/)
  const far = pathToFileURL(workbench.path("deep/far.md")).href
  // The query `?plain=1` is dropped like that of a picture, but the place behind `#` stays.
  expect(html.match(/(?<=<a [^>]*href=")[^"]*/g)).toEqual([far, `${far}#far`])
})

it.each([
  ["picture", "bad.md", "gone.png"],
  ["link", "bad2.md", "gone%01"],
])("names the %s that can't be exported", async (kind, note, address) => {
  expectReports(/^The export as html has failed/, /^Failed to load resource.*\n.*gone/)
  await workbench.open(note)
  await workbench.page.getByRole("button", {name: "Export", exact: true}).click()
  // `exportAs` can't be used here: the page is built before a file is asked for, so the failure
  // comes first and no dialog opens.
  await workbench.page.getByRole("menuitem", {name: "Export HTML"}).click()
  await workbench.page.getByText(`The ${kind} “${address}” could not be exported`).first().waitFor()
})

it("makes no copy of a note that it can't read", async () => {
  expectReports(/^The export as md has failed/)
  const {page} = workbench
  // A single byte E9 at the end isn't valid UTF-8, so the editor can't hold the note without loss.
  await writeFile(workbench.path("latin.md"), Buffer.from("caf\xe9", "latin1"))
  await workbench.open("latin.md")
  await page.getByRole("button", {name: "Export", exact: true}).click()
  // The refusal comes before any file is collected, so here too no dialog has to be answered.
  await page.getByRole("menuitem", {name: "Export Markdown"}).click()
  await page.getByText("letters that can't be read would be lost").first().waitFor()
})
