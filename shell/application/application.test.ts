/*
 * Starts the application as processes of its own and checks from outside how it starts, hands
 * over, recovers and ends. The tests share one running application, and their order counts: the
 * crash test kills it, so those that need it alive stand before. Later ones only use its home
 * folder, in which each makes a home of its own, and so a lock of its own.
 */
import {execFileSync} from "node:child_process"
import {mkdir, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {beforeAll, expect, it, onTestFinished} from "vitest"
import {
  type ApplicationSettings,
  type RunningApplication,
  spawnApplication,
  startApplication,
} from "../../testing/application"
import {startDisplay} from "../../testing/display"
import {findBrowser} from "../browser/find-browser.mjs"

const itOnUnix = it.skipIf(process.platform === "win32")

let application: RunningApplication
beforeAll(async () => {
  application = await startApplication()
})

/**
 * A process that a signal has ended keeps null as its exitCode and sends no second exit event, so
 * ask before that event can have come, as the crash test does right after its kill.
 */
const exitCode = ({process}: RunningApplication) =>
  process.exitCode ?? new Promise<number | null>(resolve => process.once("exit", resolve))

/** The main process of the browser that shows the windows. */
async function browserProcess({context}: RunningApplication) {
  const session = await context.browser()!.newBrowserCDPSession()
  const {processInfo} = await session.send("SystemInfo.getProcessInfo")
  return processInfo.find(({type}) => type === "browser")!.id
}

function isAlive(id: number) {
  try {
    // Signal 0 ends nothing: it only checks for the process, and kill throws when there is none.
    return process.kill(id, 0)
  } catch {
    return false
  }
}

it("hands a second start over to the first and ends", async () => {
  // The same home leads to the same lock, so acquireLock hands this start over and answers false.
  const second = await spawnApplication({home: application.home, args: ["notes/a.md"]})
  expect(await exitCode(second)).toBe(0)
  expect(second.output).toBe("")
})

it("opens its windows again when the browser dies", async () => {
  const browser = await browserProcess(application)
  process.kill(browser, "SIGKILL")
  await application.until(() => !isAlive(browser))
  await application.pageAfterCrash("index.html")
  // Null means that the application's own process has outlived its browser.
  expect(application.process.exitCode).toBeNull()
})

it.runIf(process.platform === "linux")(
  "brings its windows to the display of a later start when theirs has ended",
  async () => {
    const endFirst = await startDisplay()
    const running = await startApplication({isHeaded: true})
    endFirst()
    onTestFinished(await startDisplay())
    // A start carries its display variables through the lock, and the running instance gives them
    // to offerDisplay.
    const later = await spawnApplication({home: running.home, isHeaded: true})
    expect(await exitCode(later)).toBe(0)
    await running.pageAfterCrash("index.html")
    expect(running.process.exitCode).toBeNull()
  },
)

itOnUnix("tries again when the browser breaks off as it starts, and says how it ended", async () => {
  const home = join(application.home, "unlucky")
  const program = join(home, "browser")
  // Each start adds a line to a file beside the script and ends with code 7 until there are more
  // lines than times. With 2, the first and second start break off and the third, 2 < 3, becomes
  // the real browser.
  const breaksOff = (times: number) =>
    writeFile(
      program,
      `#!/bin/sh\necho >> "$0.starts"; [ $(wc -l < "$0.starts") -gt ${times} ] || exit 7; exec "${findBrowser()}" "$@"`,
      {mode: 0o700},
    )
  await mkdir(home)
  await breaksOff(2)
  const environment = {FOLIVANT_BROWSER: program}
  const lucky = await startApplication({home, environment})
  await lucky.stop()
  // The lines of the lucky run still count, so the limit has to lie far above them.
  await breaksOff(99)
  const run = await spawnApplication({home, environment})
  expect(await exitCode(run)).toBe(1)
  expect(run.output).toContain("exit code 7")
})

it("starts again after a crash, and ends what the crash left behind", async () => {
  // The id has to be noted now: after the SIGKILL nobody is left to ask, and the browser gets no
  // order to stop.
  const left = await browserProcess(application)
  application.process.kill("SIGKILL")
  await exitCode(application)
  const next = await startApplication({home: application.home})
  await next.until(() => !isAlive(left))
  const browser = await browserProcess(next)
  next.askToEnd()
  expect(await exitCode(next)).toBe(0)
  await application.until(() => !isAlive(browser))
})

itOnUnix("ends also while a drive doesn't answer", async () => {
  const home = join(application.home, "silent")
  const [drive, question] = [join(home, "drive"), join(home, "question.mjs")]
  await mkdir(home)
  // Opening a named pipe for reading blocks until somebody writes to it. Nobody does, so the
  // question, loaded ahead of the application, keeps a thread busy for good.
  execFileSync("mkfifo", [drive])
  await writeFile(question, `import {open} from "node:fs/promises"\nvoid open(${JSON.stringify(drive)})`)
  const run = await startApplication({home, environment: {NODE_OPTIONS: `--import=${question}`}})
  run.askToEnd()
  // The code isn't checked: exit() kills its own process when a request is still open after
  // lastAnswers, and that gives null.
  await exitCode(run)
})

/** Puts a file where the folder for the user's data should be. */
async function blockDataFolder(home: string) {
  const path = join(home, "settings/Folivant-dev")
  await mkdir(join(home, "settings"), {recursive: true})
  await writeFile(path, "")
  return path
}

it("shows its window also where the user's data can have no folder", async () => {
  const home = join(application.home, "blocked")
  await blockDataFolder(home)
  const run = await spawnApplication({home, environment: {XDG_RUNTIME_DIR: join(home, "session")}})
  await run.until(() => run.output.includes("Renderer document loaded"))
})

const badStarts: [string, ApplicationSettings, RegExp][] = [
  ["without a display", {isHeaded: true, environment: {DISPLAY: "", WAYLAND_DISPLAY: ""}}, /needs a display/],
  ["without that display", {isHeaded: true, environment: {DISPLAY: ":9999"}}, /can't reach the display/],
  ["without a browser", {environment: {FOLIVANT_BROWSER: "/nowhere/browser"}}, /names no program/],
  ["without a place for its data", {environment: {}}, /cannot write to its data folder/],
]
const hasDisplays = process.platform === "linux"
it.each(badStarts.filter(([name]) => hasDisplays || !name.includes("display")))(
  "says in one line what to do %s",
  async (name, settings, line) => {
    const home = join(application.home, name)
    const environment = {...settings.environment}
    // The runtime folder is a file here too, so neither place can take a folder.
    if (name.includes("data")) environment.XDG_RUNTIME_DIR = await blockDataFolder(home)
    const run = await spawnApplication({home, ...settings, environment})
    expect(await exitCode(run)).toBe(1)
    const lines = run.output
      .trim()
      .split("\n")
      .filter(text => !text.startsWith("[startup]"))
    expect(lines).toHaveLength(1)
    expect(lines[0]).toMatch(line)
  },
)
