/*
 * Holds the plugin guide to its word: its examples are cut out of the Markdown, written to disk,
 * then packed, installed and used in a running workbench, or type-checked. The page is read once
 * and shared by the tests. In the first test the order of steps matters, since later ones
 * reinstall a plugin and reopen a picture that earlier ones left behind.
 */
import {execFile} from "node:child_process"
import {mkdir, mkdtemp, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {dirname, join} from "node:path"
import {promisify} from "node:util"
import type {Page} from "playwright-core"
import {expect, it, onTestFinished} from "vitest"
import {toFilePath} from "../packages/core"
import {packPlugin} from "../scripts/pack-plugin.mjs"
import {eventually} from "../testing/eventually"
import {startWorkbench, type Workbench} from "../testing/workbench"

const page = await readFile("plugins/README.md", "utf8")

/** Writes the examples of the page, as its reader does who has the sources here. */
async function writeExamples(folder: string) {
  // An example is a line with nothing but a path in backticks, a blank line, then a fenced block,
  // which ends at the first line that is just a fence.
  for (const [, name, text] of page.matchAll(/^`([\w./-]+)`\n\n```\w*\n([\s\S]*?)^```$/gm)) {
    await mkdir(dirname(join(folder, name!)), {recursive: true})
    // Imports of the examples are pointed at the working directory, so the tests have to start in
    // the project's root.
    await writeFile(join(folder, name!), text!.replaceAll("/folivant/", `${toFilePath(process.cwd())}/`))
  }
}

async function install(workbench: Workbench, name: string) {
  const packed = join(workbench.home, "packed", name)
  // Packing empties its target first, so a second install of the same name carries nothing over
  // from the first.
  await packPlugin(join(workbench.home, "examples", name), packed)
  await workbench.install(packed)
}

const onPage = (window: Page, role: "button" | "heading" | "tab", name: string) =>
  window.getByRole(role, {name, exact: true})

it("leads to plugins that work, and to new versions of them", {timeout: 240_000}, async () => {
  const workbench = await startWorkbench({files: {"a.md": "three more words"}})
  const {page: window, application, home} = workbench
  const examples = join(home, "examples")
  await writeExamples(examples)
  // The page can only give text files, so a screenshot serves as the image. It needs the folder
  // that `writeExamples` made.
  await writeFile(join(examples, "dusk/files/dusk.png"), await window.screenshot())

  await install(workbench, "dusk")
  await onPage(window, "button", "Apply theme").click()
  await onPage(window, "button", "Currently applied").waitFor()
  const style = join(examples, "dusk/files/style.css")
  await writeFile(style, (await readFile(style, "utf8")).replaceAll("#2b2433", "#102030"))
  await install(workbench, "dusk")
  const ground = () =>
    window.evaluate(() => getComputedStyle(document.body).getPropertyValue("--qz-document-background"))
  // A custom property can keep the blanks of its declaration, hence the trim.
  await eventually(async () => expect((await ground()).trim()).toBe("#102030"))

  await install(workbench, "tally")
  await onPage(window, "button", "Local files").click()
  await workbench.open("a.md")
  await workbench.goToEnd()
  await window.keyboard.press("Enter")
  await window.keyboard.type("/tally")
  await window.getByText("Tally", {exact: true}).waitFor()
  await window.keyboard.press("Enter")
  await onPage(window, "button", "Click to start drawing").click()
  await onPage(window, "button", "One more").click()
  await workbench.open("a.md")
  // The picture's address is percent-encoded; decoded, it has to show the count 1 after one click.
  await eventually(async () => {
    const picture = await window.locator(".plugin-embed img").getAttribute("src")
    expect(decodeURIComponent(picture!)).toContain(">1</text>")
  })

  await install(workbench, "words")
  await application.answerDialog("Allow")
  await onPage(window, "tab", "Words").click()
  await window.getByText(/This folder has \d+ words/).waitFor()

  const editor = join(examples, "tally/TallyEditor.vue")
  // Only newly installed code can show this label, so waiting for it proves that the old version
  // was replaced.
  await writeFile(editor, (await readFile(editor, "utf8")).replace("One more", "And another"))
  await install(workbench, "tally")
  await onPage(window, "button", "Local files").click()
  await window.locator(".plugin-embed img").dblclick()
  await onPage(window, "button", "And another").waitFor()
})

it("gives code editors the types", {timeout: 120_000}, async () => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-types-"))
  onTestFinished(() => rm(folder, {recursive: true}))
  await writeExamples(folder)
  const compiler = "node_modules/vue-tsc/bin/vue-tsc.js"
  // A compiler that exits with an error rejects the promise, which fails the test without an
  // `expect`.
  await promisify(execFile)(process.execPath, [compiler, "-p", join(folder, "tally")])
})

it("names variables and fields that exist", async () => {
  const sources = await Promise.all(
    [
      "app/themes/builtin-themes.ts",
      "editor/themes/document-themes.css",
      "packages/plugin-core/manifests.ts",
      "packages/plugin-core/compatibility.ts",
      "host/plugin-packages/check-manifest.ts",
      "app/workbench/library/PluginDetail.vue",
    ].map(path => readFile(path, "utf8")),
  )
  const known = sources.join("\n")
  const fields = page.slice(page.indexOf("## The manifest"), page.indexOf("## What a plugin exports"))
  // Variables come from the whole page, fields only from the first column of the manifest's
  // tables: a cell with `id` and `name` in backticks gives both.
  const names = [
    ...page.matchAll(/--[a-z][\w-]+(?=`|:)/g),
    ...[...fields.matchAll(/^\| (.*?) \|/gm)].flatMap(([, cell]) => [...cell!.matchAll(/\w+(?=`)/g)]),
  ].map(([name]) => name)
  expect(names.filter(name => !known.includes(name))).toEqual([])
})
