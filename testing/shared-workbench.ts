import {readdir, rm} from "node:fs/promises"
import {beforeAll, onTestFailed} from "vitest"
import {startWorkbench, type Workbench, type WorkbenchSettings} from "./workbench"

/** Leaves the window as after a start: on the page, without tabs, and with these notes only. Its settings stay. */
async function beginAnew({page, application, notes, path, write}: Workbench, files: Record<string, string>) {
  await page.keyboard.press("Control+Shift+1")
  const tabs = page.locator(".tab")
  const drop = page.getByRole("button", {name: "Don't save"})
  for (let count = await tabs.count(); count; count--) {
    await tabs.first().click({button: "middle"})
    await application.until(async () => {
      if (await drop.isVisible()) await drop.click()
      return (await tabs.count()) < count
    })
  }
  const rows = page.locator(".file-tree-row")
  for (const name of await readdir(notes))
    if (name !== ".folivant") await rm(path(name), {recursive: true, force: true})
  await application.until(async () => (await rows.count()) === 0)
  await write(files)
  const shown = new Set(Object.keys(files).map(name => name.split("/")[0]))
  await application.until(async () => (await rows.count()) === shown.size)
}

/**
 * One application for the tests of a file that don't depend on its start: each calls this function's answer for notes of
 * its own. After a test that has failed, the others get an application each.
 */
export function shareWorkbench(settings: WorkbenchSettings = {}) {
  let shared: Workbench | undefined
  beforeAll(async () => {
    shared = await startWorkbench(settings)
  })
  return async (files: Record<string, string> = {}): Promise<Workbench> => {
    if (!shared) return startWorkbench({...settings, files})
    onTestFailed(() => {
      shared = undefined
    })
    await beginAnew(shared, files)
    return shared
  }
}
