/*
 * Checks taking back differences between two texts, first on the block set alone and then in the
 * dialog. The dialog tests share one application and one page, started on a development page whose
 * buttons each open a dialog. That page writes into its output what the dialog hands back, which
 * is how a test sees the result.
 */
import type {Page} from "playwright-core"
import {afterEach, beforeAll, describe, expect, it} from "vitest"
import {type RunningApplication, startApplication} from "../../../testing/application"
import {RestoreBlockSet} from "./restore-block-set"

const address = "dev/comparison/index.html"

describe("taking back blocks", () => {
  // Toggles the given blocks once each, so without any the right text comes back as it was.
  const restore = (left: string, right: string, ...chosen: number[]) => {
    const blocks = new RestoreBlockSet(left, right)
    for (const block of chosen) blocks.toggle(block)
    return blocks.content
  }

  // Each pair differs in exactly one block, so taking back block 0 must give the whole left text.
  // The cases at the end of a text matter most: a missing last line feed must be neither added nor
  // lost.
  it.each([
    ["a changed line", "a\nb\nc", "a\nX\nc"],
    ["a line of the left side", "a\nb\nc", "a\nc"],
    ["a line of the right side", "a\nc", "a\nb\nc"],
    ["a last line of the left side", "a\nb", "a"],
    ["last lines of the right side", "a", "a\nb\nc"],
    ["the last line feed", "a\n", "a"],
    ["everything", "", "a\nb"],
    ["a text that was emptied", "a\nb", ""],
    ["carriage returns", "a\r\nb\r\n", "a\r\nc\r\n"],
  ])("gives back %s", (_, left, right) => {
    expect(restore(left, right)).toBe(right)
    expect(restore(left, right, 0)).toBe(left)
  })

  it("shows each of many changes in a long text by itself", () => {
    const lines = Array.from({length: 2000}, (_, index) => `Line ${index}, like the others`)
    // Every 40th line from the first on is changed, 50 of 2000. A coarser comparison would merge
    // neighbours into fewer blocks.
    const changed = lines.map((line, index) => (index % 40 ? line : `${line} before it`))
    expect(new RestoreBlockSet(lines.join("\n"), changed.join("\n")).blocks).toHaveLength(50)
  })

  it("takes back blocks one by one, with undo and redo", () => {
    const text = (...lines: string[]) => lines.join("\n")
    const [one, two, three] = ["the first line stays", "another one stays", "and so does this\nwith the next"]
    // Block 0 is "added", which only the left has, block 1 is "old" against "new", and block 2 is
    // "last", which only the right has.
    const blocks = new RestoreBlockSet(
      text(one, "added", two, "old", three),
      text(one, two, "new", three, "last"),
    )
    expect(blocks.blocks).toHaveLength(3)
    blocks.toggle(2)
    blocks.toggle(0)
    expect(blocks.content).toBe(text(one, "added", two, "new", three))
    // Resetting is a step of its own: the first undo brings back blocks 0 and 2, the second one
    // leaves block 2 alone, and "last" is still gone.
    blocks.reset()
    expect(blocks.content).toBe(text(one, two, "new", three, "last"))
    expect(blocks.undo()).toBe(true)
    expect(blocks.undo()).toBe(true)
    expect(blocks.content).toBe(text(one, two, "new", three))
    expect(blocks.redo()).toBe(true)
    // With blocks 0 and 2 chosen again, this completes the left text. A new choice also ends what
    // could be redone.
    blocks.toggle(1)
    expect(blocks.redo()).toBe(false)
    expect(blocks.content).toBe(text(one, "added", two, "old", three))
  })
})

describe("the dialog that plugins open", () => {
  let application: RunningApplication
  let page: Page
  beforeAll(async () => {
    application = await startApplication({environment: {FOLIVANT_APP_PAGE: address}})
    page = await application.page(address)
  })
  // The page is shared, so a dialog left open would cover the buttons for the next test.
  afterEach(() => page.keyboard.press("Escape"))

  const button = (name: string) => page.getByRole("button", {name, exact: true})
  const open = async (name: string) => {
    await button(name).click()
    return page.getByRole("dialog")
  }
  const told = () => page.locator("output")

  it("gives back single blocks, with undo, and saves the file's own line breaks", async () => {
    const dialog = await open("Take back")
    const side = dialog.locator(".cm-merge-b .cm-content")
    // The button turns into "Restore this block" once its block is taken back, which shows below
    // whether undo and redo have worked.
    await button("Replace this block with the left side").first().click()
    await button("Restore this block").waitFor()
    await page.keyboard.press("Control+z")
    await side.getByText("Line 3, changed").waitFor()
    // With no block taken back there is nothing to save.
    await expect.poll(() => button("Save").isDisabled()).toBe(true)
    await page.keyboard.press("Control+Shift+z")
    await button("Restore this block").click()
    await expect.poll(() => button("Save").isDisabled()).toBe(true)
    await button("Replace this block with the left side").nth(1).click()
    await button("Save").click()
    await dialog.waitFor({state: "detached"})
    const lines = Array.from({length: 60}, (_, index) => {
      const isChanged = index === 2 || index === 42
      return `Line ${index + 1}${isChanged ? ", changed" : ""}`
    })
    // As JSON, the carriage returns are visible in the output.
    await expect.poll(() => told().textContent()).toBe(`${JSON.stringify(lines.join("\r\n"))}\nclosed`)
  })

  it("only shows what can't be edited, with unchanged lines folded", async () => {
    const dialog = await open("Read only")
    await dialog.getByText("13 unchanged lines").first().waitFor()
    expect(await button("Restore all").count()).toBe(0)
    expect(await page.getByRole("tab", {name: "Preview comparison"}).isDisabled()).toBe(true)
  })

  it("draws both versions of a note, and goes back to the text when a preview fails", async () => {
    await open("A note")
    await page.getByRole("tab", {name: "Preview comparison"}).click()
    await page.locator("[data-qz-editor] h1, [data-qz-editor] .cm-line", {hasText: "New"}).first().waitFor()
    await button("Cancel").click()

    // This preview fails while drawing: the error has to show, and the text has to come back by
    // itself.
    await button("A drawing").click()
    await page.getByRole("tab", {name: "Preview comparison"}).click()
    await page.getByRole("alert").filter({hasText: "The drawing is broken"}).waitFor()
    await page.getByRole("tab", {name: "Text comparison", selected: true}).waitFor()
    await page.locator(".cm-merge-b", {hasText: "<broken>"}).waitFor()
  })

  it("stays open with the error when an action fails", async () => {
    await open("Binary")
    await page.getByText("text comparison is unavailable").waitFor()
    // The action fails, and the alert can only be found if the dialog is still there to show it.
    await button("Keep it").click()
    await page.getByRole("alert").filter({hasText: "No room"}).waitFor()
  })
})
