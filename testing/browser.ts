import {type Browser, type BrowserContextOptions, chromium, type Page} from "playwright-core"
import {inject} from "vitest"
import {findBrowser} from "../scripts/prepare.mjs"

let connection: Promise<Browser> | undefined

/** For pages that copy and paste. */
export const clipboardAccess: BrowserContextOptions = {permissions: ["clipboard-read", "clipboard-write"]}

const usesClipboard = ({permissions = []}: BrowserContextOptions) =>
  permissions.some(name => name.startsWith("clipboard"))

/**
 * Opens a page of the project in the run's shared browser, in a profile of its own. One that is let at the clipboard gets
 * another browser: all pages of one have the same.
 * @param path of an HTML file below the project's root, with its parameters if any
 */
export async function openPage(path: string, options: BrowserContextOptions = {}): Promise<Page> {
  connection ??= chromium.connect(inject("browser"))
  const own = usesClipboard(options) ? await chromium.launch({executablePath: findBrowser()}) : undefined
  const browser = own ?? (await connection)
  const context = await browser.newContext({viewport: {width: 1000, height: 800}, ...options})
  if (own) context.once("close", () => void own.close())
  const page = await context.newPage()
  page.on("pageerror", error => console.error(`[${path}]`, error))
  // The first request builds the page, for as long as the test may take.
  const response = await page.goto(inject("pageServer") + path, {timeout: 0})
  if (!response?.ok()) throw new Error(await response?.text())
  return page
}
