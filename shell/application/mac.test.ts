/*
 * Runs the application on a hidden Linux display with a preloaded module, and checks how the host
 * process lives on while no window is open. Each test gets a fresh workbench holding one file. A
 * test closes the window, brings a new one about or ends the process, and then looks at pages,
 * files and the exit code. The helpers share the workbench variable, so nextWindow has to run
 * before anything touches the page again.
 */
import {spawn} from "node:child_process"
import {once} from "node:events"
import {readlink} from "node:fs/promises"
import {join} from "node:path"
import {pathToFileURL} from "node:url"
import {afterAll, beforeAll, beforeEach, expect, it as test} from "vitest"
import {spawnApplication} from "../../testing/application"
import {startDisplay} from "../../testing/display"
import {startWorkbench, type Workbench} from "../../testing/workbench"
import {findBrowser} from "../browser/find-browser.mjs"

/** Only Linux has displays that nobody sees. */
const it = test.runIf(process.platform === "linux")
/**
 * The import flag makes Node load the module before the program's own code. Its path is relative,
 * so it depends on the folder the tests run in.
 */
const environment = {NODE_OPTIONS: `--import ${pathToFileURL("testing/mac.mjs").href}`}
const isHeaded = true

let endDisplay: () => void
let workbench: Workbench
beforeAll(async () => {
  endDisplay = await startDisplay()
})
afterAll(() => endDisplay?.())
beforeEach(async () => {
  workbench = await startWorkbench({environment, isHeaded, files: {"a.md": "One"}})
})

const profile = () => join(workbench.application.userData, "browser")

/** The new window. */
async function nextWindow() {
  workbench.page = await workbench.application.pageAfterCrash("app/index.html")
  await workbench.page.waitForSelector(".workspace")
}

async function closeWindow() {
  // Waiting starts before the close, so an event that comes quickly is not missed.
  const closed = workbench.page.waitForEvent("close")
  await workbench.page.close({runBeforeUnload: true})
  await closed
}

/**
 * An exit code of null means the process still runs, or that a signal ended it, so only a regular
 * exit satisfies this.
 */
const hostEnds = () => workbench.application.until(() => workbench.application.process.exitCode !== null)

it("goes on without a window, and has one again when it is started or its icon in the Dock is clicked", async () => {
  await closeWindow()
  const second = await spawnApplication({home: workbench.home, environment, isHeaded})
  await once(second.process, "exit")
  await nextWindow()
  await workbench.open("a.md")
  await workbench.goToEnd()
  await workbench.page.keyboard.type(" two")
  await closeWindow()
  expect(await workbench.read("a.md")).toBe("One two")

  // What a browser without a window does then: it opens one of its own.
  const asRoot = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []
  // Sharing the profile is what makes this start reach the browser that already runs.
  spawn(findBrowser()!, [`--user-data-dir=${profile()}`, ...asRoot], {stdio: "ignore"})
  await nextWindow()
  expect(workbench.application.pages()).toEqual([workbench.page])
})

it("ends when the user quits the browser without a window, or presses the key for it", async () => {
  await closeWindow()
  const owner = await readlink(join(profile(), "SingletonLock"))
  // The link's target ends in a hyphen and the process number. Host names may hold hyphens too, so
  // the last part counts: "my-host-4711" gives 4711.
  process.kill(Number(owner.split("-").at(-1)), "SIGTERM")
  await hostEnds()
  await workbench.start()
  await workbench.page.keyboard.press("Meta+q")
  await hostEnds()
})
