/*
 * Drives plugins through a running workbench: installing, disabling, replacing one with new code,
 * failing to load, and opening a window after a crash. Some tests use the sample plugin from the
 * testing folder. Others write a tiny plugin with the id "own", whose script and style are strings
 * here, so that the test decides what each install shows. Steps are paced by waiting for what a
 * window shows, and where two windows are open, a change made in one has to reach the other.
 */
import {writeFile} from "node:fs/promises"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {expect, it} from "vitest"
import {packPlugin} from "../../scripts/pack-plugin.mjs"
import {expectReports} from "../../testing/page-reports"
import {withBackend, writePackage} from "../../testing/plugin-package"
import {startWorkbench} from "../../testing/workbench"

const statusItem = (page: Page) =>
  page.locator(".status-bar").getByRole("button", {name: "Sample", exact: true})
const tool = (page: Page) => page.getByRole("navigation").getByRole("button", {name: "Sample board"})

it("is there once it is installed, in every window and after a restart, and goes when it is disabled", async () => {
  const workbench = await startWorkbench({files: {"a.md": "note", "b.sketch": ""}})
  const folder = join(workbench.home, "sample")
  await packPlugin("testing/sample-plugin", folder)
  // Opened before the install, so this window has to take in the plugin while it is running, not
  // as it loads.
  const other = await workbench.openWindow(workbench.notes)
  await workbench.install(folder)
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
  // With first(), the wait doesn't fail when several views match, and it still ends only when none
  // is left.
  await other.locator(".sample-view").first().waitFor({state: "detached"})
  await page.getByRole("button", {name: "Enable", exact: true}).click()
  await statusItem(other).waitFor()

  await workbench.quit()
  await workbench.start()
  await statusItem(workbench.page).waitFor()
  expect(await workbench.page.locator("#fatal-error-overlay").count()).toBe(0)
})

it("has its pages, views and comparisons, in the language of the window", async () => {
  const workbench = await startWorkbench({
    plugins: ["testing/sample-plugin"],
    files: {"a.md": "note"},
    settings: {"appearance.language": "zh-CN"},
  })
  const {page} = workbench
  // Looked up anew at each use, so once the second board has its own tab this means the workspace
  // that is showing then.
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

it("runs its new code and style everywhere when a version is installed again, and is on afterwards", async () => {
  const workbench = await startWorkbench({files: {"a.md": "note"}})
  const {application, page, home} = workbench
  const windows = [page, await workbench.openWindow(workbench.notes)]
  const manifest = {id: "own", name: "Own", backgroundEntry: "plugin.js", ...withBackend}
  async function install(text: string) {
    // The manifest names only a background entry, but loadEntry turns down a script that offers no
    // runtime, so one component fills both roles.
    const script = `
      const {h, onMounted, ref} = FolivantPluginHost.vue
      const background = {setup() {
        const answer = ref("")
        const ask = () => FolivantPluginHost.desktop.pluginBackendApi.request("own", "say")
        onMounted(async () => { answer.value = await ask() })
        return () => h("b", {class: "own"}, "${text} " + answer.value)
      }}
      globalThis.FolivantPlugin_own = {runtime: background, background}`
    // The braces around the script keep its constants in a block. Both versions run in the same
    // page, and a second top-level "const background" would be a syntax error there.
    await writePackage(join(home, "own"), manifest, {
      "plugin.js": `{${script}}`,
      "backend.cjs": `exports.run = () => "${text}"`,
      "style.css": `:root { --own: ${text} }`,
    })
    await workbench.install(join(home, "own"))
    await application.answerDialog("Allow")
    // The first word comes from the page's script and the second from the backend's answer. After
    // the second install only "second second" matches, so "second first", new script with old
    // backend, would keep this waiting.
    for (const window of windows) await window.getByText(`${text} ${text}`, {exact: true}).waitFor()
  }
  const style = (window: Page) =>
    window.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue("--own"))

  await install("first")
  expect(await Promise.all(windows.map(style))).toEqual(["first", "first"])
  await install("second")
  expect(await Promise.all(windows.map(style))).toEqual(["second", "second"])
  await page.getByRole("tab", {name: "Installed"}).click()
  await page.locator(".library-row", {hasText: "Own"}).click()
  await page.getByRole("button", {name: "Disable plugin"}).click()
  for (const window of windows) await window.locator(".own").waitFor({state: "detached"})
  // A loaded script can't be unloaded, but its stylesheet is taken out of the page, and a custom
  // property that nothing sets reads as an empty string.
  expect(await Promise.all(windows.map(style))).toEqual(["", ""])
  // Needs no check of its own: install waits for the new text in both windows, which shows only if
  // the plugin is on again.
  await install("third")
})

it("has a view beside its own files, next to those for all files", async () => {
  const workbench = await startWorkbench({files: {"b.own": "one"}})
  const {page, home} = workbench
  const script = `{
    const {h, onMounted, ref} = FolivantPluginHost.vue
    const {PluginDocument} = FolivantPluginHost.desktop
    const sidebar = {props: ["filePath"], setup({filePath}) {
      const text = ref("")
      const root = ref()
      const file = new PluginDocument({changed: now => { text.value = now }})
      onMounted(async () => {
        await file.open(filePath)
        FolivantPluginHost.core.showDocumentNotice(root.value, file.document)
      })
      return () => h("div", {ref: root}, [h("b", "It says " + text.value)])
    }}
    globalThis.FolivantPlugin_own = {runtime: sidebar, sidebar}}`
  const manifest = {id: "own", name: "Own", supportedExtensions: [".own"], sidebarEntry: "plugin.js"}
  async function install(script: string) {
    await writePackage(join(home, "own"), manifest, {
      "plugin.js": script,
      "style.css": "body { opacity: .9 }",
    })
    await workbench.install(join(home, "own"))
  }
  // A script that offers nothing.
  expectReports(/Plugin runtime missing: own/)
  // An empty script loads without an error but sets no global, so loadEntry throws the message
  // expected above and the view offers a retry.
  await install("")
  await page.getByRole("button", {name: "Local files"}).click()
  await page.click('.file-tree-row[data-file-path$="/b.own"]')
  await page.getByRole("tab", {name: "Own", exact: true}).click()
  const view = page.getByRole("tabpanel", {name: "Own", exact: true})
  await view.getByRole("button", {name: "Retry"}).waitFor()
  // A failed entry takes its stylesheet with it. If the link had stayed, the opacity would be 0.9.
  expect(await page.evaluate(() => getComputedStyle(document.body).opacity)).toBe("1")
  await install(script)
  await view.getByText("It says one").waitFor()
  // Written past the application, so the new text can reach the view only through the document's
  // changed callback.
  await writeFile(workbench.path("b.own"), "two")
  await view.getByText("It says two").waitFor()
  await page.getByRole("tab", {name: "AI"}).waitFor()
})

it("is left out of the window that follows a failed one, and can be removed there", async () => {
  const workbench = await startWorkbench({plugins: ["testing/sample-plugin"], files: {"a.md": "note"}})
  const {application} = workbench
  await statusItem(workbench.page).waitFor()
  await workbench.open("a.md")
  // The navigation kills the page's process and so never completes; its rejection is expected and
  // dropped.
  await workbench.page.goto("chrome://crash").catch(() => {})
  const recovery = await application.pageAfterCrash("data:")
  await recovery.getByRole("link", {name: "Open workspace without restoring tabs"}).click()
  const page = await application.until(() => workbench.windows()[0])
  const notice = page.getByRole("alert").filter({hasText: "Your plugins are off in this window"})
  await notice.waitFor()
  // What ships with the application is there.
  await page.getByRole("button", {name: "Control board"}).waitFor()
  // count() doesn't wait. It means something here because the notice and the board that ships with
  // the application are already showing.
  expect(await statusItem(page).count()).toBe(0)
  await notice.getByRole("button", {name: "Sample"}).click()
  await page.getByRole("button", {name: "Uninstall plugin"}).click()
  await notice.waitFor({state: "detached"})

  // Nor does the tab come back that may have been the cause.
  await workbench.quit()
  await workbench.start()
  // Waits for the file tree first, since a page that is still loading would have no tabs either.
  await workbench.page.locator('.file-tree-row[data-file-path$="/a.md"]').waitFor()
  expect(await workbench.page.locator(".tab").count()).toBe(0)
  expect(workbench.windows()).toHaveLength(1)
})
