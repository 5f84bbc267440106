/*
 * Runs the plugin document page in a real application on a temporary Markdown file and follows one
 * draft through a save, a refused save and a change of plugins. Every test gets a fresh home
 * folder and application.
 */
import {mkdtemp, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it} from "vitest"
import type {} from "../../../dev/plugin-document/main"
import type {RunningApplication} from "../../../testing/application"

const address = "dev/plugin-document/index.html"
process.env.FOLIVANT_APP_PAGE = address
/**
 * Imported dynamically because static imports are evaluated before the assignment above, and the
 * module would not find the page's address in the environment.
 */
const {startApplication} = await import("../../../testing/application")

let home: string
let path: string
let application: RunningApplication

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "folivant-home-"))
  path = join(home, "a.md")
  await writeFile(path, "one")
  application = await startApplication({args: [path], home, environment: {FOLIVANT_APP_PAGE: address}})
})
afterEach(async () => {
  await application.stop()
  // The application is stopped first; the retries help where the system still holds files for a
  // moment.
  await rm(home, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
})

it("opens and saves a plugin's document, and keeps its draft when that fails", async () => {
  const page = await application.page(address)
  const text = page.getByRole("textbox")
  const press = (name: string) => page.getByRole("button", {name, exact: true}).click()
  await application.until(async () => (await text.inputValue()) === "one")
  await text.fill("two")
  await page.evaluate(() => pluginPage.flush())
  expect(await readFile(path, "utf8")).toBe("two")

  await text.fill("draft")
  // The file changes behind the draft, so the flush has to fail rather than overwrite "elsewhere".
  await writeFile(path, "elsewhere")
  await page.evaluate(() => pluginPage.flush())
  await page.locator(".plugin-save-error").waitFor()
  expect(await text.inputValue()).toBe("draft")
  await press("Retry")
  await page.locator(".plugin-save-error").waitFor()

  // The draft waits for whoever opens the document next.
  await page.evaluate(() => pluginPage.show("outdated"))
  await page.getByText("Update this plugin to support safe document editing.").waitFor()
  await page.evaluate(() => pluginPage.show("missing"))
  await page.getByText("Unsupported .md file.").waitFor()
  await page.evaluate(() => pluginPage.show("sample"))
  // The draft returns from the host although the file still holds other text.
  await application.until(async () => (await text.inputValue()) === "draft")
  expect(await readFile(path, "utf8")).toBe("elsewhere")
})
