import {mkdtemp, rename, rm, writeFile} from "node:fs/promises"
import {createServer, type Server} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterAll, beforeAll, beforeEach, expect, it} from "vitest"
import {createOnlineServices} from "../../../dev/services/online.mjs"
import {expectReports} from "../../../testing/page-reports"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

let folder: string
let server: Server
let services: ReturnType<typeof createOnlineServices>
let workbench: Workbench

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-services-"))
  server = createServer(async (request, response) => {
    // `services` is assigned after the server listens, because it needs the port; this reads it
    // when a request arrives.
    if (!(await services.handle(request, response))) response.writeHead(404).end()
  })
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  services = createOnlineServices(address)
  const addresses = join(folder, "addresses.json")
  // Both regions lead to the local server, so the choice between them doesn't matter here.
  const bases = {global: `${address}v1/`, china: `${address}v1/`}
  await writeFile(
    addresses,
    JSON.stringify({websiteBase: address, serviceBases: bases, resourceBases: bases}),
  )
  workbench = await startWorkbench({
    files: {"a.md": "text\n"},
    environment: {FOLIVANT_SERVICES: addresses, FOLIVANT_TELEMETRY_URL: address.slice(0, -1)},
  })
})
afterAll(async () => {
  // The workbench is undefined when its start failed; the server and the folder are cleared up all
  // the same.
  await workbench?.dispose()
  // Kept-alive connections would otherwise hold up the closing.
  server.closeAllConnections()
  server.close()
  await rm(folder, {recursive: true})
})

beforeEach(() => expectReports(/^Plugin catalog unavailable/))

async function checkForUpdates() {
  const {page} = workbench
  await page.getByRole("button", {name: "Folivant", exact: true}).click()
  await page.getByRole("menuitem", {name: "Help"}).hover()
  await page.getByRole("menuitem", {name: "Check for updates"}).click()
  // A locator doesn't wait by itself; the first action on it does.
  return page.getByRole("alertdialog", {name: "New version v1.1.0 available"})
}

it("tells in plain words why an update can't be kept", async () => {
  const {page, application} = workbench
  const folder = join(application.userData, "updates")
  await rename(folder, `${folder}-away`)
  // An empty file takes the place of the folder, so that nothing can be written below that path.
  await writeFile(folder, "")
  await (await checkForUpdates()).getByRole("button", {name: "Download update"}).click()
  const panel = page.getByRole("status", {name: "Update failed"})
  await panel.getByText("A part of this path is not a folder.").waitFor()
  await panel.getByRole("button", {name: "Close"}).click()
  // The file must go before the folder can have its name back.
  await rm(folder)
  await rename(`${folder}-away`, folder)
})

it("offers a new version with its notes, downloads it, and reports only when the user wants it", async () => {
  const {page} = workbench
  await workbench.open("a.md")
  const offer = await checkForUpdates()
  await offer.getByRole("region", {name: "Release notes"}).getByText("It brings nothing.").waitFor()
  // A sentence that goes on must not answer it.
  await page.keyboard.press("Enter")
  await page.keyboard.press("Space")
  // `isVisible` answers at once, so this checks the state right after the two keys.
  expect(await offer.isVisible()).toBe(true)
  await offer.getByRole("button", {name: "Download update"}).click()
  await page
    .getByRole("alertdialog", {name: "Update downloaded"})
    .getByRole("button", {name: "Install later"})
    .click()
  await page.getByText("Version v1.1.0 is ready").first().waitFor()

  await page.getByRole("button", {name: "Settings"}).click()
  // Nothing may have been sent up to here, although the application has been used and an update
  // downloaded.
  expect(services.reports).toEqual([])
  const join = page.getByRole("switch", {name: "Help improve Folivant"})
  expect(await join.isChecked()).toBe(false)
  await join.click()
  // The report is sent in its own time after the switch, hence the polling.
  await expect.poll(() => services.reports.length).toBe(1)
  expect(services.reports[0]).toMatchObject({event: "statistics", operations: {launch: 1}})
})
