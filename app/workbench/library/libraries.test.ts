/*
 * Drives the running application through its plugin and theme libraries, as a user would by
 * buttons and keys. Each test starts a workbench, with packages installed from a folder or offered
 * by a small local market server. Changes from elsewhere go straight to the plugin store in the
 * page. Most steps wait for what they cause to show; plain reads of attributes and colours come
 * after such a wait.
 */
import {mkdtemp, readFile, rename, rm, writeFile} from "node:fs/promises"
import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {expect, it, onTestFinished} from "vitest"
import {publishPlugin} from "../../../dev/services/market.mjs"
import {packPlugin} from "../../../scripts/pack-plugin.mjs"
import {writePackage} from "../../../testing/plugin-package"
import {startWorkbench} from "../../../testing/workbench"

/** What happens to a plugin while the user looks elsewhere, as by another window. */
const change = (page: Page, action: "enablePlugin" | "disablePlugin" | "uninstallPlugin", id: string) =>
  page.evaluate(
    ([action, id]) => {
      // This function runs in the page and sees nothing of the test but its arguments. Vue leaves
      // the app on its mounted element, and Pinia keeps its stores by id in _s; the store must
      // exist already.
      const root = document.querySelector("#app") as unknown as {__vue_app__: import("vue").App}
      const {$pinia} = root.__vue_app__.config.globalProperties
      type Market = Record<typeof action, (id: string) => Promise<void>>
      return ($pinia as unknown as {_s: Map<string, Market>})._s.get("plugin-market")![action](id)
    },
    [action, id] as const,
  )

// Goes through applying, disabling, a second window and a restart with the stylesheet missing,
// then a retry once it is back.
it("shows a theme from an archive, keeps it through restarts, and does without it when it can't load", async () => {
  const workbench = await startWorkbench({files: {"a.md": "```\ncode\n```"}})
  const folder = join(workbench.home, "midnight")
  const theme = {id: "midnight", mode: "dark", apiVersion: 1, stylesheet: "style.css", previewImage: "a.png"}
  // Two colours of its own: all others have to fit them.
  const colors = "{--qz-document-background: navy; --qz-document-color: white}"
  await writePackage(
    folder,
    {id: "theme-midnight", name: "Midnight", kind: "theme", theme},
    {"a.png": "", "style.css": `[data-theme=midnight], [data-document-theme=midnight] ${colors}`},
  )
  await workbench.install(folder)
  // This page belongs to the first start. After the restart below, workbench.page has to be used
  // instead.
  const {page, application} = workbench
  await page.getByRole("heading", {name: "Midnight"}).waitFor()
  await page.locator(".theme-preview-cover").waitFor({state: "detached"})
  await page.getByRole("button", {name: "Apply theme"}).click()
  await page.getByRole("button", {name: "Currently applied"}).waitFor()

  // Applied again after its plugin was off, it comes with its stylesheet.
  await change(page, "disablePlugin", "theme-midnight")
  await page.getByRole("button", {name: "Apply theme"}).click()
  await page.getByRole("button", {name: "Currently applied"}).waitFor()
  // It stays when other plugins come.
  await change(page, "enablePlugin", "control-board")

  // Only the page's rgb(0, 0, 128), which is navy, stands in the stylesheet. The window and code
  // colours are not set there.
  const dark = {theme: "midnight", window: "rgb(21, 21, 21)", page: "rgb(0, 0, 128)", code: "rgb(39, 39, 46)"}
  const look = () =>
    workbench.page.evaluate(() => {
      // The optional part names a pseudo-element, as the background of code lines is read from
      // their ::before.
      const colorOf = (selector: string, part?: string) =>
        getComputedStyle(document.querySelector(selector)!, part).backgroundColor
      return {
        theme: document.documentElement.dataset.theme,
        window: colorOf("body"),
        page: colorOf(".qz-cmeditor"),
        code: colorOf(".qz-code-line", "::before"),
      }
    })
  await page.getByRole("button", {name: "Local files"}).click()
  await workbench.open("a.md")
  expect(await look()).toEqual(dark)
  const second = await workbench.openWindow(workbench.notes)
  await second.locator("html[data-theme=midnight]").waitFor()

  // The stylesheet is moved while the application is down, so the next start finds the theme
  // chosen but its file gone.
  await workbench.quit()
  // The installed copy in the user data, not the folder that it was installed from.
  const stylesheet = join(application.userData, "remote-plugins/theme-midnight/style.css")
  await rename(stylesheet, `${stylesheet}.away`)
  await workbench.start()
  const notice = workbench.page
    .getByRole("alert")
    .filter({hasText: "Theme temporarily unavailable · Midnight"})
  await notice.waitFor()
  await workbench.page.locator("html.light").waitFor()
  // Back in place before the retry, which then has to succeed without another restart.
  await rename(`${stylesheet}.away`, stylesheet)
  await notice.getByRole("button", {name: "Retry"}).click()
  await notice.waitFor({state: "detached"})
  await workbench.open("a.md")
  // The same colours as before the restart show that the choice survived the fallback to light.
  expect(await look()).toEqual(dark)
})

it("installs, disables, enables and removes a plugin", async () => {
  const workbench = await startWorkbench({files: {"a.md": "note"}})
  const folder = join(workbench.home, "sample")
  await packPlugin("testing/sample-plugin", folder)
  await workbench.install(folder)
  const {page} = workbench
  // A locator searches anew at each use, so this one still serves after the list was filtered and
  // the row's state has changed.
  const row = page.getByRole("button", {name: /^Sample 1/})
  await row.getByText("Enabled").waitFor()
  await page.getByRole("searchbox").fill(" no such thing")
  await page.getByText("No plugins found").waitFor()
  // Finds "Sample" only if the search ignores case and outer blanks.
  await page.getByRole("searchbox").fill(" SAMPLE ")
  await row.focus()
  await page.keyboard.press("Enter")
  // The keyboard goes on at the button that takes the pressed one's place.
  const atButton = (name: string) =>
    page
      .getByRole("button", {name, exact: true})
      .and(page.locator(":focus:not([aria-disabled=true])"))
      .waitFor()
  // Focus is set by hand just this once. Each later Enter relies on the focus having moved to the
  // button that atButton waits for.
  await page.getByRole("button", {name: "Disable plugin"}).focus()
  await page.keyboard.press("Enter")
  await row.getByText("Installed · Disabled").waitFor()
  await atButton("Enable")
  await page.keyboard.press("Enter")
  await atButton("Disable plugin")
  await page.getByRole("button", {name: "Uninstall plugin"}).click()
  // Both the row and the details have to go, as the plugin came from a folder and no market offers
  // it.
  await row.waitFor({state: "detached"})
  await page.locator(".plugin-detail").waitFor({state: "detached"})
  // The library stays, behind the preferences too.
  await page.getByRole("button", {name: "Settings"}).click()
  // The attribute is read once, without retries, so the dialog must be open first.
  await page.getByRole("dialog").waitFor()
  expect(await page.locator(".activity-bar [aria-pressed=true]").getAttribute("aria-label")).toBe(
    "Plugin library",
  )
})

/** Serves a market to be filled, and answers its folder and the variable by which the application finds it. */
async function startMarket() {
  // A folder of its own for each call, so tests can't see each other's packages.
  const market = await mkdtemp(join(tmpdir(), "folivant-market-"))
  let held: {path: RegExp; until: Promise<void>} | undefined
  const server = createServer(async ({url}, response) => {
    // Holds back a matching request before its file is read. One pattern is kept at a time; a
    // later hold replaces it for new requests.
    if (held?.path.test(url!)) await held.until
    // A file that can't be read gives undefined, and so a 404.
    const content = await readFile(join(market, url!)).catch(() => undefined)
    response.writeHead(content ? 200 : 404).end(content)
  })
  // Port 0 lets the system choose a free one. It is known only once the server listens, so the
  // address is built after this.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  onTestFinished(async () => {
    // Requests still held would keep the server from closing.
    server.closeAllConnections()
    server.close()
    await rm(market, {recursive: true})
  })
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const addresses = join(market, "addresses.json")
  // Both regions lead to this server, whichever the application picks.
  await writeFile(addresses, JSON.stringify({resourceBases: {global: address, china: address}}))
  return {
    market,
    environment: {FOLIVANT_SERVICES: addresses},
    /** Lets whoever asks for such a file wait, until the answered function is called. */
    hold(path: RegExp) {
      let letGo = () => {}
      // The promise runs its function at once, so letGo is already the resolving one when it is
      // returned.
      held = {path, until: new Promise(resolve => (letGo = resolve))}
      return letGo
    },
  }
}

it("switches a plugin on whose update needs a newer Folivant, and says what the update needs", async () => {
  const {market, environment} = await startMarket()
  const [present, next] = ["1.0.0", "2.0.0"].map(version => join(market, version)) as [string, string]
  await writePackage(present, {version: "1.0.0"})
  await writePackage(next, {version: "2.0.0", minAppVersion: "9.0.0"})
  // Only 2.0.0 is in the market; 1.0.0 comes from its folder, so an update is on offer.
  await publishPlugin(market, next)
  const workbench = await startWorkbench({environment})
  await workbench.install(present)
  const {page} = workbench
  await page.getByRole("button", {name: /^Sample 1/}).click()
  await page.getByText("Version 2.0.0 requires Folivant 9.0.0 or later").waitFor()
  // isDisabled doesn't wait for a state; the message awaited above shows that the update is known.
  expect(await page.getByRole("button", {name: "Update", exact: true}).isDisabled()).toBe(true)
  // The requirement is that of 2.0.0 and must not keep the installed 1.0.0 from being enabled
  // again.
  await page.getByRole("button", {name: "Disable plugin"}).click()
  await page.getByRole("button", {name: "Enable", exact: true}).click()
  await page.getByRole("button", {name: "Disable plugin"}).waitFor()
})

it("shows that a plugin is being downloaded to who comes back to its page", async () => {
  const {market, environment, hold} = await startMarket()
  await writePackage(join(market, "packed"))
  await publishPlugin(market, join(market, "packed"))
  const {page} = await startWorkbench({environment})
  await page.getByRole("button", {name: "Plugin library"}).click()
  const row = page.getByRole("button", {name: /^Sample/})
  await row.click()
  // Set after the row has shown, so the market's list has arrived and only the package waits.
  const letGo = hold(/zip$/)
  const download = page.getByRole("button", {name: "Download plugin"})
  await download.click()
  // Another tab takes the place of the plugin's page, and the row brings it back during the
  // download.
  await page.locator(".tab.active button").click()
  await row.click()
  // The package can't arrive before letGo is called, so the busy state is certain to last until
  // this read.
  expect(await download.getAttribute("aria-busy")).toBe("true")
  letGo()
  // This button shows that the plugin is enabled once downloaded.
  await page.getByRole("button", {name: "Disable plugin"}).waitFor()
})

it("previews a theme of the market, and offers it again when another window has deleted it", async () => {
  const {market, environment} = await startMarket()
  const theme = {id: "midnight", mode: "dark", apiVersion: 1, stylesheet: "style.css", previewImage: "a.png"}
  const files = {"a.png": "", "style.css": ""}
  await writePackage(
    join(market, "packed"),
    {id: "theme-midnight", name: "Midnight", kind: "theme", theme},
    files,
  )
  await publishPlugin(market, join(market, "packed"))
  const {page} = await startWorkbench({environment})
  await page.getByRole("button", {name: "Theme", exact: true}).click()
  await page.getByRole("tab", {name: "Not installed"}).click()
  await page.getByRole("button", {name: /^Midnight/}).click()
  // Used twice: before the download, and after the removal, when the same page must show the offer
  // again without a reload.
  const offer = page.getByRole("button", {name: "Download to preview"})
  await offer.click()
  await page.locator(".theme-preview-cover").waitFor({state: "detached"})
  // Goes past the page's own buttons, so the preview has to follow the store.
  await change(page, "uninstallPlugin", "theme-midnight")
  await offer.waitFor()
})

it("quits without a word while the market keeps it waiting", async () => {
  const {environment, hold} = await startMarket()
  // Matches every request, and the function that would let them go is dropped: they wait until the
  // server closes after the test.
  hold(/./)
  const workbench = await startWorkbench({environment})
  await workbench.page.getByRole("button", {name: "Plugin library"}).click()
  // Makes sure that the library is waiting for the market when the application is told to quit.
  // Several elements may be busy; one is enough.
  await workbench.page.locator(".library [aria-busy=true]").first().waitFor()
  await workbench.quit()
})
