import {expect, it} from "vitest"
import {startWorkbench} from "../../../testing/workbench"

it("offers to call a misspelled word right, and then does so", async () => {
  const workbench = await startWorkbench({
    files: {"a.md": "right\n\nwrnog\n"},
    settings: {"editor.preferences": {spellcheck: true}},
  })
  const {page} = workbench
  await workbench.open("a.md")
  const menu = page.locator(".qz-context-menu")
  const entry = menu.getByRole("menuitem", {name: "Add “wrnog” to the whitelist"})
  const openMenu = async (word: string) => {
    await workbench.text.getByText(word).click({button: "right", position: {x: 10, y: 10}})
    await menu.first().waitFor()
  }
  await openMenu("right")
  expect(await entry.count()).toBe(0)
  await page.keyboard.press("Escape")
  await openMenu("wrnog")
  await entry.click()
  await expect
    .poll(async () => {
      await openMenu("wrnog")
      const isOffered = await entry.isVisible()
      await page.keyboard.press("Escape")
      return isOffered
    })
    .toBe(false)
})
