import {writeFile} from "node:fs/promises"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {afterEach, expect, it} from "vitest"
import {packPlugin, zipPackage} from "../../scripts/pack-plugin.mjs"
import {startWorkbench, type Workbench} from "../../testing/workbench"

let workbench: Workbench
afterEach(() => workbench.dispose())

const statusItem = (page: Page) =>
  page.locator(".status-bar").getByRole("button", {name: "Sample", exact: true})
const tool = (page: Page) => page.getByRole("navigation").getByRole("button", {name: "Sample board"})

/** Picks an archive in the home folder, where the dialog opens. */
async function install(archive: string) {
  const {page, application} = workbench
  await page.getByRole("button", {name: "Plugin library"}).click()
  await page.getByRole("button", {name: "Install from file…"}).click()
  const picker = await application.page("dialog.html")
  await picker.getByText(archive, {exact: true}).dblclick()
}

it("is there once it is installed, in every window and after a restart, and goes when it is disabled", async () => {
  workbench = await startWorkbench({files: {"a.md": "note", "b.sketch": ""}})
  const folder = join(workbench.home, "package")
  await packPlugin("testing/sample-plugin", folder)
  await writeFile(join(workbench.home, "sample.zip"), await zipPackage(folder))
  const other = await workbench.openWindow(workbench.notes)
  await install("sample.zip")
  for (const page of [workbench.page, other]) {
    await statusItem(page).waitFor()
    await tool(page).waitFor()
    await page.locator('.file-tree-row[data-file-path$="/b.sketch"]').waitFor({state: "attached"})
  }

  await tool(other).click()
  await other.locator(".plugin-workspace .sample-view").waitFor()
  const {page} = workbench
  await page.getByRole("tab", {name: "Installed"}).click()
  await page.locator(".library-row", {hasText: "Sample"}).click()
  await page.getByRole("button", {name: "Disable plugin"}).click()
  for (const page of [workbench.page, other]) {
    await statusItem(page).waitFor({state: "detached"})
    await tool(page).waitFor({state: "detached"})
  }
  await other.locator(".sample-view").first().waitFor({state: "detached"})
  await page.getByRole("button", {name: "Enable", exact: true}).click()
  await statusItem(other).waitFor()

  await workbench.quit()
  await workbench.start()
  await statusItem(workbench.page).waitFor()
  expect(await workbench.page.locator("#fatal-error-overlay").count()).toBe(0)
})

it("has its pages, views and comparisons, in the language of the window", async () => {
  workbench = await startWorkbench({
    plugins: ["testing/sample-plugin"],
    files: {"a.md": "note"},
    settings: {"appearance.language": "zh-CN"},
  })
  const {page} = workbench
  const view = page.locator(".plugin-workspace >> visible=true")
  await tool(page).click()
  await view.getByRole("button", {name: "第二面板"}).click()
  await page.getByRole("tab", {name: "Second board"}).waitFor()
  await view.getByRole("button", {name: "设置"}).click()
  await page.getByRole("checkbox", {name: "示例插件的设置"}).waitFor()
  await page.keyboard.press("Escape")
  await view.getByRole("button", {name: "比较"}).click()
  await page.getByRole("dialog", {name: "Sample comparison"}).waitFor()
})
