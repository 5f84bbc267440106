/*
 * Checks that the text comes back into view, with its caret, after the right pane or another view
 * has covered it, and which tab the pane shows as the active file changes. Each test starts a
 * workbench of its own and works by clicks and keys.
 */
import {it} from "vitest"
import {startWorkbench} from "../../../testing/workbench"

it("takes the whole window, and gives it back with the caret where it was", async () => {
  const workbench = await startWorkbench({files: {"a.md": "Text"}})
  const {page, text} = workbench
  await workbench.open("a.md")
  await text.click()
  await page.keyboard.press("Control+End")
  await page.getByRole("tab", {name: "Outline"}).click()
  await page.getByRole("button", {name: "Maximize right sidebar"}).click()
  await text.waitFor({state: "hidden"})
  await page.getByRole("button", {name: "Restore right sidebar"}).click()
  await text.waitFor()
  // Nothing is clicked before typing, so the focus and the caret must have come back with the
  // text.
  await page.keyboard.type("below")
  await workbench.holds("a.md", "Text\n\nbelow")
})

it("shows the text that a heading or a link leads to, whatever lies over it", async () => {
  // Sixty paragraphs keep the heading far from the start. CodeMirror draws only the lines near the
  // view, so the heading appears once the text has scrolled to it.
  const files = {"a.md": `# A\n\n${"text\n\n".repeat(60)}# Part\n\n[[b]]`, "b.md": "There"}
  const workbench = await startWorkbench({files})
  const {page, text} = workbench
  await workbench.open("a.md")
  const headings = page.locator(".right-pane .outline-row")
  const part = text.getByText("Part")
  const maximize = () => page.getByRole("button", {name: "Maximize right sidebar"}).click()

  await page.getByRole("tab", {name: "Outline"}).click()
  await maximize()
  await text.waitFor({state: "hidden"})
  await headings.getByText("Part").click()
  await part.waitFor()

  // Back to the start, so that the next click on the heading has to scroll again.
  await page.keyboard.press("Control+Home")
  // This time another view covers the text, not the maximized pane.
  await page.getByRole("navigation").getByRole("button", {name: "Theme", exact: true}).click()
  await text.waitFor({state: "hidden"})
  await headings.getByText("Part").click()
  await part.waitFor()

  await page.getByRole("tab", {name: "Links"}).click()
  await maximize()
  await page.locator(".backlink", {hasText: "b.md"}).click()
  await text.getByText("There").waitFor()

  // Back by the link, which stays when somebody writes there.
  await page.locator(".backlink", {hasText: "a.md"}).click()
  await part.waitFor()
  // The words have to land behind the link, at the very end of a.md.
  await page.keyboard.type(" too")
  await workbench.holds("a.md", `${files["a.md"]} too`)
})

it("shows what was chosen again after a look at another kind of file, unless somebody works in what came", async () => {
  const workbench = await startWorkbench({files: {"a.md": "Text", "b.txt": "Text"}})
  const {page} = workbench
  const look = async (file: string, view: string) => {
    await page.locator(`.file-tree-row[data-file-path$="/${file}"]`).click()
    // Only waits for the tab to be selected and never clicks it: the pane has to choose by itself.
    await page.getByRole("tab", {name: view, selected: true}).waitFor()
  }
  await look("a.md", "Outline")
  await page.getByRole("tab", {name: "Links"}).click()
  await look("b.txt", "AI")
  await look("a.md", "Links")
  await look("b.txt", "AI")
  // A click into the message box counts as work in this view, so it stays for a.md in place of
  // Links.
  await page.getByRole("textbox", {name: "Write a message"}).click()
  await look("a.md", "AI")
})
