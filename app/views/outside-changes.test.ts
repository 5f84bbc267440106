/*
 * Runs the workbench on real files while they are rewritten from outside. The first test follows
 * caret and undo history through such changes in three kinds of editor; the second answers a
 * conflict whose disk version has moved on. Both compare the file's text at the end of each step.
 */
import {writeFile} from "node:fs/promises"
import {beforeAll, it} from "vitest"
import {startWorkbench, type Workbench} from "../../testing/workbench"

let workbench: Workbench
// The three cases share one workbench, and each has a file of its own.
beforeAll(async () => {
  const text = "alpha\n\nbeta kept\n\ngamma\n"
  workbench = await startWorkbench({files: {"page.md": text, "source.md": text, "text.txt": text}})
})

it.each([
  ["on the page", "page.md", "1", ".markdown-wysiwyg"],
  ["in the source", "source.md", "3", ".markdown-source"],
  ["in a text file", "text.txt", "", ".code-document-host:not([inert])"],
])("what is typed stays in its paragraph while others change the file: %s", async (_, name, mode, area) => {
  const {page} = workbench
  // Waits for the tab's dot to go as well, so the next outside change meets a document without
  // unsaved edits.
  const saved = async (text: string) => {
    await workbench.holds(name, text)
    await page.locator(".tab-dot").waitFor({state: "detached"})
  }
  if (mode) {
    await workbench.open(name)
    await page.keyboard.press(`Control+Shift+${mode}`)
  } else await page.click(`.file-tree-row[data-file-path$="/${name}"]`)
  const lines = page.locator(`${area} .cm-line >> visible=true`)
  await lines.getByText("beta kept").click()
  await page.keyboard.press("End")
  // As one step of the history, however slow the machine is.
  for (const _ of " kept") await page.keyboard.press("Shift+ArrowLeft")
  await page.keyboard.press("Delete")
  await saved("alpha\n\nbeta\n\ngamma\n")

  // Adds lines above and changes both neighbours. No click follows, so " one" lands after "beta"
  // only if the caret moved along with its paragraph.
  await writeFile(workbench.path(name), "---\ndate: 1\n---\nALPHA\n\nbeta\n\nGAMMA\n")
  await lines.getByText("GAMMA", {exact: true}).waitFor()
  await page.keyboard.insertText(" one")
  await saved("---\ndate: 1\n---\nALPHA\n\nbeta one\n\nGAMMA\n")

  await writeFile(workbench.path(name), "Alpha\n\nbeta one\n\nGamma\n")
  await lines.getByText("Gamma", {exact: true}).waitFor()
  // The first undo takes back " one" alone, the second returns " kept"; "Alpha" and "Gamma" from
  // outside stay through both.
  await page.keyboard.press("Control+z")
  await saved("Alpha\n\nbeta\n\nGamma\n")
  await page.keyboard.press("Control+z")
  await saved("Alpha\n\nbeta kept\n\nGamma\n")
})

it("lets nobody choose between two versions that have changed meanwhile", async () => {
  // Without automatic saving " typed" remains unsaved, and the outside write makes a conflict.
  const workbench = await startWorkbench({
    files: {"Use disk version.md": "old", "Overwrite disk.md": "old"},
    settings: {"editor.preferences": {autoSave: false}},
  })
  const {page} = workbench
  const comparison = page.getByRole("dialog", {name: "Conflict comparison"})
  for (const [choice, chosen] of [
    ["Use disk version", "newer"],
    ["Overwrite disk", "old typed"],
  ] as const) {
    const name = `${choice}.md`
    await workbench.open(name)
    await workbench.goToEnd()
    await page.keyboard.type(" typed")
    await workbench.write({[name]: "new"})
    await page.getByRole("button", {name: "Compare versions"}).click()
    const choose = comparison.getByRole("button", {name: choice})
    await choose.waitFor()
    // The comparison still shows "new" at this point, so the answer given next must not settle
    // anything.
    await workbench.write({[name]: "newer"})
    // Before the window has heard of it.
    await choose.evaluate((button: HTMLElement) => button.click())
    // The dialog has to be open still; after the refresh the same choice is made against "newer"
    // and goes through.
    await comparison.getByRole("button", {name: "Refresh comparison"}).click()
    await comparison.getByText("newer").waitFor()
    await choose.click()
    await comparison.waitFor({state: "detached"})
    await workbench.holds(name, chosen)
    await workbench.text.getByText(chosen, {exact: true}).waitFor()
  }
})
