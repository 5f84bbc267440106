/*
 * Checks how the path of an embedded file is worked out, then takes one drawing through its life
 * in a running workbench. The first test calls the resolver directly and needs no window. The
 * second is a single chain in which the steps build on each other: undo takes out the link that
 * was just saved, and redo has to bring the picture back before its delete button can be reached.
 */
import {readdir, readFile} from "node:fs/promises"
import {expect, it} from "vitest"
import {startWorkbench} from "../../../testing/workbench"
import {resolveEmbeddedFilePath} from "./embedded-files"

it("finds embedded files from their note", () => {
  const find = (src: string) => resolveEmbeddedFilePath("/notes/a/b.md", src, [".draw"])
  // Backslashes become slashes, so this climbs from /notes/a to /notes. The space and the percent
  // sign come through unescaped, and .DRAW passes for .draw.
  expect(find("..\\x 100%.DRAW")).toBe("/notes/x 100%.DRAW")
  expect(find("c:/x.draw")).toBe("C:/x.draw")
  for (const src of ["", "x.md", "https://example.org/x.draw", "a\tb.draw"])
    expect(() => find(src)).toThrow("Invalid")
})

it("makes a drawing in a note, shows it, takes it out again, and deletes it with its file", async () => {
  const workbench = await startWorkbench({
    plugins: ["testing/sample-plugin"],
    files: {"a.md": "first"},
  })
  const {page, application} = workbench
  await page.locator(".status-bar").getByText("Sample", {exact: true}).waitFor()
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.press("Enter")
  await page.keyboard.type("/sketch")
  await page.getByText("Sketch", {exact: true}).waitFor()
  await page.keyboard.press("Enter")
  await page.getByRole("button", {name: "Click to start drawing"}).click()
  const {x, y} = (await page.locator(":not([inert]) > .sketch-editor").boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 90, y + 60, {steps: 3})
  await page.mouse.up()

  // Back at once, before the plugin would have saved by itself.
  await workbench.open("a.md")
  const picture = page.locator(".plugin-embed img")
  await picture.waitFor()
  expect(decodeURIComponent((await picture.getAttribute("src"))!)).toContain("M19 19L")
  // The file is named by the time it was made, so the test has to read the name from the folder.
  const [name] = (await readdir(workbench.path(".assert"))).filter(name => name.endsWith(".sketch"))
  const link = `[${name}](.assert/${name})`
  await application.until(async () => (await workbench.read("a.md")).includes(link))

  await workbench.text.focus()
  await page.keyboard.press("Control+z")
  await picture.waitFor({state: "detached"})
  // Undo takes out the link only. The file has to stay, or redo would bring back a link to
  // nothing.
  expect(await readFile(workbench.path(`.assert/${name}`), "utf8")).toContain("[[")

  await page.keyboard.press("Control+Shift+z")
  await picture.hover()
  await page.locator("[data-action=delete-file]").click()
  await page.getByRole("dialog").getByRole("button", {name: "Delete source file and reference"}).click()
  await picture.waitFor({state: "detached"})
  await application.until(async () => !(await workbench.read("a.md")).includes(name!))
  expect(await readdir(workbench.path(".assert"))).not.toContain(name)
})
