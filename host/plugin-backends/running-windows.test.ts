import type {Page} from "playwright-core"
import {afterEach, beforeEach, expect, it} from "vitest"
import {requestBackend} from "../../packages/core/channels/plugin-backends"
import type {DesktopBridge} from "../../shell"
import {startWorkbench, type Workbench} from "../../testing/workbench"

declare const desktopBridge: DesktopBridge

let workbench: Workbench

beforeEach(async () => {
  workbench = await startWorkbench({
    plugins: ["testing/background-plugin"],
    files: {"a.md": "one", "b.md": "two"},
    settings: {"editor.preferences": {autoSave: false}},
  })
})
afterEach(() => workbench.dispose())

async function answer(label: string) {
  const box = await workbench.application.page("dialog.html")
  await box.getByRole("button", {name: label}).click()
}

/** What the plugin's backend answers, or says of its failure. */
const ask = (page: Page, method: string, payload?: unknown) =>
  page.evaluate(
    ([channel, request]) => desktopBridge.invoke(channel, request).catch((error: Error) => error.message),
    [requestBackend.name, {id: "background-plugin", method, payload}] as const,
  )

const isReady = (page: Page) =>
  workbench.application.until(async () => typeof (await ask(page, "where")) === "object")

it("asks the user until a plugin is allowed, and never again", async () => {
  await answer("Cancel")
  await workbench.page.getByText("Plugin backend permission was not granted").first().waitFor()
  await workbench.quit()
  await workbench.start()
  await answer("Allow")
  await isReady(workbench.page)
  await workbench.quit()
  await workbench.start()
  await isReady(workbench.page)
})

it("loses nothing that is typed in two windows while a backend changes their files and dies", async () => {
  await answer("Allow")
  const {page, application, notes} = workbench
  const second = await workbench.openWindow(notes)
  await Promise.all([page, second].map(isReady))
  const text = (at: Page) =>
    at.locator(".markdown-wysiwyg .cm-content:not(.qz-virtual-tail-input) >> visible=true")
  const writers = [
    {at: page, file: "a.md", before: "one"},
    {at: second, file: "b.md", before: "two"},
  ]
  for (const {at, file} of writers) {
    await at.click(`.file-tree-row[data-file-path$="/${file}"]`)
    await text(at).locator(".cm-line").first().click()
    await at.keyboard.press("End")
    await at.keyboard.type(" unsaved")
  }

  const signing = ask(page, "sign", {folder: notes, isStuck: true})
  await application.until(async () => (await workbench.read("b.md")).includes("signed"))
  for (const {at, before} of writers) {
    await at.keyboard.type(" held")
    expect(await text(at).innerText()).toContain(`${before} unsaved`)
  }
  await ask(second, "exit")
  expect(await signing).toBe("Plugin backend stopped (1)")

  for (const {at, file, before} of writers) {
    await at.getByRole("button", {name: "Overwrite disk (keep my version)"}).click()
    await application.until(async () => (await workbench.read(file)).startsWith(`${before} unsaved`))
    await text(at).locator(".cm-line").first().click()
    await at.keyboard.press("End")
    await at.keyboard.type(" on")
    await application.until(async () => (await text(at).innerText()).includes(" on"))
  }
})
