/*
 * Drives the application through Playwright, with a plugin whose backend is asked from inside the
 * page. The first test follows the permission through refusal, consent and a restart; the second
 * shares one backend between two windows, lets it work on their open files and then ends it in the
 * middle of a call. Each test starts its own workbench.
 */
import type {Page} from "playwright-core"
import {beforeEach, expect, it} from "vitest"
import {requestBackend} from "../../packages/core/channels/plugin-backends"
import type {DesktopBridge} from "../../shell"
import {startWorkbench, type Workbench} from "../../testing/workbench"

declare const desktopBridge: DesktopBridge

let workbench: Workbench

beforeEach(async () => {
  // Without automatic saving, typed text stays in the editor until a test has it written, so it
  // can conflict with what the backend puts on disk.
  workbench = await startWorkbench({
    plugins: ["testing/background-plugin"],
    files: {"a.md": "one", "b.md": "two"},
    settings: {"editor.preferences": {autoSave: false}},
  })
})

/** What the plugin's backend answers, or says of its failure. */
const ask = (page: Page, method: string, payload?: unknown) =>
  page.evaluate(
    ([channel, request]) => desktopBridge.invoke(channel, request).catch((error: Error) => error.message),
    [requestBackend.name, {id: "background-plugin", method, payload}] as const,
  )

/**
 * A failed request comes back as a string, its message, so an object means that the backend has
 * answered.
 */
const isReady = (page: Page) =>
  workbench.application.until(async () => typeof (await ask(page, "where")) === "object")

it("asks the user until a plugin is allowed, and never again", async () => {
  const {page} = workbench
  await workbench.application.answerDialog("Cancel")
  await page.getByRole("button", {name: "Background work"}).click()
  const failure = page.getByRole("alert").filter({hasText: "Plugin backend permission was not granted"})
  await failure.getByRole("button", {name: "Retry"}).first().click()
  await workbench.application.answerDialog("Allow")
  await page.getByRole("button", {name: "Ask the backend"}).first().click()
  await page.getByText("serviceRegion").waitFor()
  // No dialog is answered after the restart, so the backend can become ready only if the consent
  // was kept.
  await workbench.quit()
  await workbench.start()
  await isReady(workbench.page)
})

it("serves two windows, and neither loses text while it changes their files and dies", async () => {
  await workbench.application.answerDialog("Allow")
  const {page, application, notes} = workbench
  const second = await workbench.openWindow(notes)
  // One consent was given above, and it has to do for both windows.
  await Promise.all([page, second].map(isReady))
  for (const at of [page, second]) {
    const {windowId} = (await ask(at, "where")) as {windowId: number}
    const readFile = expect.objectContaining({effect: "read"})
    expect(await ask(at, "tools", notes)).toMatchObject({windowId, tools: expect.arrayContaining([readFile])})
  }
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

  // Not awaited: the call has to stay open while the windows are typed into, until the process
  // ends under it.
  const signing = ask(page, "sign", {folder: notes, isStuck: true})
  await application.until(async () => (await workbench.read("b.md")).includes("signed"))
  for (const {at, before} of writers) {
    await at.keyboard.type(" held")
    expect(await text(at).innerText()).toContain(`${before} unsaved`)
  }
  // Sent from the other window, yet it ends the call of the first, since both share one process.
  await ask(second, "exit")
  expect(await signing).toBe("Plugin backend stopped (1)")

  for (const {at, file, before} of writers) {
    await at.getByRole("button", {name: "Compare versions"}).click()
    await at.getByRole("button", {name: "Overwrite disk (keep my version)"}).click()
    await application.until(async () => (await workbench.read(file)).startsWith(`${before} unsaved`))
    await text(at).locator(".cm-line").first().click()
    await at.keyboard.press("End")
    // Typing must work again once the conflict is settled.
    await at.keyboard.type(" on")
    await application.until(async () => (await text(at).innerText()).includes(" on"))
  }
})
