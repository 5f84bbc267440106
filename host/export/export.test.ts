import {lstat, mkdtemp, readdir, readFile, rm, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {unzipSync} from "fflate"
import {afterEach, beforeEach, expect, it} from "vitest"
import type {ExportAttachment} from "../../packages/core/channels/export"
import * as exports from "../../packages/core/channels/export"
import {findBrowser} from "../../scripts/prepare.mjs"
import type {PrintSource, SaveDialogOptions} from "../../shell"
import {BrowserPrinting} from "../../shell/printing/printing"
import {createStandInShell} from "../../testing/stand-in-shell"
import {createIpc} from "../ipc"
import {fitToPage, registerExportIpc} from "./requests"

let folder: string
/**
 * What the save dialog answers: a path, or null when the user cancels.
 */
let answer: string | null
/**
 * The options of the latest save dialog, to check its title and the proposed path.
 */
let asked: SaveDialogOptions | undefined
let run: (channel: {name: string}, ...args: unknown[]) => Promise<unknown>
const at = (name: string) => join(folder, name)

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-export-"))
  // The locale decides the language of the titles and messages expected below.
  const {shell, invoke, createWindow} = createStandInShell({locale: "zh-CN"})
  Object.assign(shell.dialogs, {
    // Reads the answer when it is asked, so a test can change it between two exports.
    pickSavePath: async (options: SaveDialogOptions) => {
      asked = options
      return answer
    },
  })
  // Keeps the HTML readable in the result, so a test can see that it arrived.
  const printing = {toPdf: async ({html}: PrintSource) => Buffer.from(`%PDF ${html}`)}
  const ipc = createIpc(shell.bridge, shell.windows, (_name, _sender, run) => run())
  registerExportIpc({ipc, dialogs: shell.dialogs, printing})
  const window = createWindow()
  run = ({name}, ...args) => invoke(window, name, ...args)
})
afterEach(() => rm(folder, {recursive: true}))

const zip = (markdown: string, attachments: ExportAttachment[]) =>
  run(exports.exportMarkdownZip, markdown, "/notes/计划.md", attachments)

it("proposes the document's name, and writes nothing when the user cancels", async () => {
  // The channels report a cancelled dialog in two forms: PDF and ZIP with a message, HTML with a
  // flag alone.
  answer = null
  const cancelled = {success: false, message: "用户取消保存"}
  expect(await run(exports.exportPdf, "<p>", "/notes/plan.md")).toEqual(cancelled)
  expect(asked).toMatchObject({title: "保存为 PDF", startPath: join("/notes", "plan.pdf")})
  expect(await run(exports.exportHtml, "<p>", "/notes/plan.md")).toEqual({canceled: true})
  expect(asked).toMatchObject({title: "保存为 HTML", startPath: join("/notes", "plan.html")})
  expect(await zip("text", [])).toEqual(cancelled)
  expect(asked).toMatchObject({title: "导出 Markdown", startPath: join("/notes", "计划.zip")})
})

it("writes PDF and HTML files", async () => {
  answer = at("plan.pdf")
  expect(await run(exports.exportPdf, "<p>图", "/notes/plan.md")).toEqual({success: true, path: answer})
  expect(await readFile(answer, "utf8")).toMatch(/^%PDF <p>图/)
  answer = at("plan.html")
  expect(await run(exports.exportHtml, "<p>图", "x.md")).toEqual({canceled: false, filePath: answer})
  // The HTML file starts with a byte order mark. Comparing bytes shows it, whereas a decoder could
  // drop it.
  expect(await readFile(answer)).toEqual(Buffer.from("\uFEFF<p>图"))
  // This channel gets its path from the caller and asks nobody; a missing folder makes it fail
  // rather than be created.
  await expect(run(exports.exportPdfToPath, "<p>", at("none/plan.pdf"))).rejects.toThrow("ENOENT")
})

it.each([
  // As high as it is wide: only a smaller one has room on one page.
  ["formulas", `<div class="katex-display"><b style="display: inline-block; width: 100em; height: 100em">`],
  [
    "tables whose words stay whole",
    `<style>.divided { height: 100em }</style>
    <table class="divided" style="display: block"><td><b style="display: inline-block; width: 60em; height: 60em">`,
  ],
])("prints %s as wide as the page, at most", async (_name, html) => {
  // Needs an installed browser, as only real layout can tell how many pages come out.
  const program = findBrowser()!
  const printing = new BrowserPrinting(() => ({
    program,
    name: "Print",
    locale: "en",
    blankPage: "about:blank",
  }))
  // Counts the page objects in the raw PDF. Latin-1 gives one character for each byte, so binary
  // parts do no harm, and the word boundary keeps "/Type /Pages", the page tree, out of the count.
  const pages = async (prepare?: string) => {
    const pdf = await printing.toPdf({html, prepare})
    return Buffer.from(pdf)
      .toString("latin1")
      .match(/\/Type \/Page\b/g)!.length
  }
  // Without the preparation the content needs more than one page, which proves that the next line
  // tests something.
  expect(await pages()).toBeGreaterThan(1)
  expect(await pages(fitToPage)).toBe(1)
})

it("takes the place of a link, and leaves alone what that leads to", async () => {
  const path = at("plan.html")
  answer = path
  await writeFile(at("private"), "private")
  const write = [
    () => run(exports.exportHtml, "<p>", "x.md"),
    () => run(exports.exportPdfToPath, "<p>", path),
    () => zip("text", []),
  ]
  // "private" is an existing file; "none" doesn't exist, so that link dangles. Writing through the
  // first would overwrite the file, through the second create one.
  for (const target of ["private", "none"])
    for (const each of write) {
      await symlink(target, path)
      await each()
      // lstat doesn't follow links, so this holds only when the link itself has been replaced.
      expect((await lstat(path)).isFile()).toBe(true)
      await rm(path)
    }
  // Neither the dangling link's target nor a temporary file is left behind.
  expect(await readdir(folder)).toEqual(["private"])
  expect(await readFile(at("private"), "utf8")).toBe("private")
})

it("packs a note with its attachments", async () => {
  answer = at("plan.zip")
  // The pattern repeats every 251 bytes, which doesn't divide the usual block sizes, so blocks
  // that were swapped or lost would show.
  const image = Buffer.from(Array.from({length: 100_000}, (_, index) => index % 251))
  await writeFile(at("图 1.png"), image)
  const attachment = {sourcePath: at("图 1.png"), entryPath: "assets/图 1.png"}
  // The same file under the same name twice is no clash: it is packed once.
  expect(await zip("# 计划\r\n", [attachment, attachment])).toEqual({success: true, path: answer})
  const unpacked = unzipSync(await readFile(answer))
  expect(Object.keys(unpacked)).toEqual(["计划.md", "assets/图 1.png"])
  // The line ends stay as they were.
  expect(Buffer.from(unpacked["计划.md"]!).toString()).toBe("# 计划\r\n")
  expect(image.equals(unpacked["assets/图 1.png"]!)).toBe(true)

  // The archive from before is replaced as a whole, so its image is gone.
  expect(await zip("alone", [])).toMatchObject({success: true})
  expect(Object.keys(unzipSync(await readFile(answer)))).toEqual(["计划.md"])
})

it("refuses an archive that would lose a file or leave its folder", async () => {
  answer = at("plan.zip")
  await writeFile(at("a.png"), "a")
  await writeFile(at("b.png"), "b")
  const pack = (...files: [name: string, entryPath: string][]) =>
    zip(
      "text",
      files.map(([name, entryPath]) => ({sourcePath: at(name), entryPath})),
    )
  // Two different files can't share a name, and neither can an attachment and the note itself,
  // which is packed as "计划.md".
  await expect(pack(["a.png", "assets/x.png"], ["b.png", "assets/x.png"])).rejects.toThrow("same name")
  await expect(pack(["a.png", "计划.md"])).rejects.toThrow("same name")
  // Covers steps upwards, absolute paths, empty and "." parts, backslashes, a drive letter and an
  // empty name. The second argument of expect names the entry that fails.
  for (const entryPath of ["../x", "/x", "a//x", "a/./x", "a\\..\\x", "C:/x", ""])
    await expect(pack(["a.png", entryPath]), entryPath).rejects.toThrow("Invalid name in the archive")
  await expect(pack(["none.png", "assets/none.png"])).rejects.toThrow("ENOENT")
  // None of the refusals, not even the one for a source that can't be read, has left an archive at
  // the chosen path.
  await expect(readFile(answer)).rejects.toThrow("ENOENT")
})
