/*
 * Drives the application through the test workbench: the board's switch calls the pet, which is
 * then followed through a quick note, a restart and a crash. The helpers read the shared workbench
 * variable, so a test must start its workbench before it calls them.
 */
import {expect, it} from "vitest"
import {eventually} from "../../../testing/eventually"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

let workbench: Workbench

const board = {"plugins.installed": ["control-board"], "plugins.enabled": ["control-board"]}

async function openBoard() {
  const {page} = workbench
  await page.getByRole("button", {name: "Control board"}).click()
  // Playwright refuses to click when several elements match, so the first is taken.
  return page.getByRole("switch", {name: "Pet on the desktop"}).first()
}
const pet = () => workbench.application.page("companion/index.html")
/** Connections from before a crash don't see what came after it. */
const isGone = async () => {
  await workbench.application.connect()
  return !workbench.application.pages().some(page => page.url().includes("companion/"))
}

/** Elsewhere there is no pet. */
const itWithPet = it.runIf(process.platform === "linux")

itWithPet("knows today's tasks, and loses no word of its quick note when it is sent away", async () => {
  // The pet asks whether there is a screen; nothing is shown on it here.
  workbench = await startWorkbench({settings: board, environment: {DISPLAY: ":4096"}})
  const wish = await openBoard()
  await wish.click()
  const page = await pet()
  await eventually(async () =>
    expect(await page.locator("#items").textContent()).toBe("Nothing seems to be planned for today"),
  )

  await page.locator("[data-panel=quick-note]").click()
  const panel = await workbench.application.page("about:blank")
  await panel.locator(".cm-content:focus").waitFor()
  await panel.keyboard.type("**half** a thought")
  // The pattern covers the whole line, so it matches only once the asterisks are no longer shown.
  await panel.locator(".cm-line", {hasText: /^half a thought$/}).waitFor()

  // The panel's look follows the page's, whose order of style sheets decides between equal rules.
  await workbench.page.evaluate(() => {
    // Put first on purpose: a mirror that merely appended new sheets would fail the check below.
    document.head.prepend(Object.assign(document.createElement("style"), {textContent: ".weakest {}"}))
  })
  await eventually(async () =>
    expect(await panel.evaluate(() => document.querySelector("style")!.textContent)).toBe(".weakest {}"),
  )

  await page.locator("#pet").click({button: "right"})
  await page.getByRole("button", {name: "Close the pet"}).click()
  // Closing the pet must take its open panel along and turn the board's switch off.
  await workbench.application.until(() => page.isClosed() && panel.isClosed())
  await eventually(async () => expect(await wish.getAttribute("aria-checked")).toBe("false"))

  // Only a restart shows that the note was stored and not just held by a page.
  await workbench.quit()
  await workbench.start()
  await openBoard()
  await workbench.page.locator(".quick-note", {hasText: "half a thought"}).waitFor()
})

itWithPet("leaves no dead picture when its page crashes, and comes when it is called again", async () => {
  workbench = await startWorkbench({settings: board, environment: {DISPLAY: ":4096"}})
  await (await openBoard()).click()
  const session = await workbench.application.context.newCDPSession(await pet())
  // A crashed page may never answer, so the command isn't awaited and its rejection is dropped.
  session.send("Page.crash").catch(() => {})
  await workbench.application.until(isGone)

  // The check for the crash has connected anew, so the page must be fetched from the new
  // connection.
  workbench.page = await workbench.application.page("app/index.html")
  // Matches only when the switch has gone back to off by itself; clicking it while on would send
  // the pet away instead.
  const wish = workbench.page.getByRole("switch", {name: "Pet on the desktop", checked: false}).first()
  await wish.click()
  await pet()
})
