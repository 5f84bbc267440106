/*
 * Tests the diagnostic log from the redaction of texts to the export, with real files in a new
 * folder for each test. The variables for folder and store are shared: beforeEach fills them and
 * also installs the store that timeOperation and observeRequest write to. A test that puts another
 * store in the variable therefore records to it directly. Records wait in a queue, so the tests
 * look at the files only after a flush.
 */
import {mkdtemp, readdir, readFile, rm, stat, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {afterEach, beforeEach, describe, expect, it} from "vitest"
import * as logging from "../../packages/core/channels/logging"
import {createStandInShell, type StandInWindow} from "../../testing/stand-in-shell"
import {createIpc} from "../ipc"
import {setLogStore, timeOperation} from "./log"
import {observeRequest} from "./observe"
import {PageLogs} from "./pages"
import {redactLogText, sanitizeLogDetails} from "./redact"
import {registerLoggingIpc} from "./requests"
import {LogStore} from "./store"

const desktop = createStandInShell()
let folder: string
let store: LogStore

async function records() {
  // Without the flush the newest records might not be on disk yet. A missing file counts as no
  // records, and the empty piece after the last line break is filtered out.
  await store.flush()
  const text = await readFile(store.file, "utf8").catch(() => "")
  return text
    .split("\n")
    .filter(Boolean)
    .map(line => JSON.parse(line))
}

beforeEach(async () => {
  // Only the parent is created here. The store has to make "logs" itself, which is why its access
  // rights can be tested below.
  folder = join(await mkdtemp(join(desktop.userData, "log-")), "logs")
  store = new LogStore(folder, {session: "s"})
  setLogStore(store, {keepsDebug: false})
})
afterEach(() => rm(folder, {recursive: true, force: true}))

describe("redaction", () => {
  // Each pair holds a text and what is left of it. In the line of a stack the script's name and
  // position stay, while of a note not even the name does.
  const cases: [string, string][] = [
    ["sent Bearer abc.def, then failed", "sent Bearer [TOKEN], then failed"],
    ["password: hunter2; api_key=x1", "credential=[REDACTED]; credential=[REDACTED]"],
    ["gh" + "p_0123456789abcdef", "[TOKEN]"],
    ["GET https://example.com/a?b=c failed", "GET [URL] failed"],
    ["open /home/u/diary.md", "open [PATH]"],
    ["at save (file:///home/u/app/main.js:10:5)", "at save (file://[PATH]/main.js:10:5)"],
    ["C:\\Users\\u\\diary.md is gone", "[PATH] is gone"],
    ["no such file 'diary.md'", "no such file [QUOTED]"],
  ]
  it.each(cases)("%s", (text, redacted) => expect(redactLogText(text)).toBe(redacted))

  it("keeps plain values under known keys", () => {
    // Three of these must go: JSON has no infinity, "path" isn't kept even as plain text, and
    // "stack" has an object where a text belongs.
    const details = {message: "m", count: Number.POSITIVE_INFINITY, bytes: 3, path: "/home/u", stack: {}}
    expect(sanitizeLogDetails(details)).toEqual({message: "m", bytes: 3})
  })
})

describe("the store", () => {
  it("writes JSON lines that only the user can read", async () => {
    store.record("info", "app.start", {count: 1})
    // An event name with spaces isn't accepted, so this record must be absent below.
    store.record("info", "no spaces please")
    expect(await records()).toEqual([
      {time: expect.any(String), session: "s", level: "info", origin: "main", event: "app.start", count: 1},
    ])
    if (process.platform === "win32") return // which has no such rights
    // The mask leaves the nine permission bits and removes those for the kind of file.
    expect((await stat(folder)).mode & 0o777).toBe(0o700)
    expect((await stat(store.file)).mode & 0o777).toBe(0o600)
  })

  it("keeps errors when too much comes at once, and counts what it drops", async () => {
    store = new LogStore(folder, {})
    // The loop never awaits, so everything piles up in the queue.
    for (let count = 0; count < 1000; count++) store.record("info", "event", {count})
    store.record("error", "important")
    store.record("info", "late")
    const all = await records()
    // Of 1002 records 1000 stay. The error pushes out the oldest, so the first one left has count
    // 1, and "late" finds the queue full and is refused.
    expect(all.filter(({event}) => event === "logging.queue.overflow")).toMatchObject([{dropped: 2}])
    expect(all[0].count).toBe(1)
    expect(all.at(-1).event).toBe("important")
  })

  it("turns a full file into a backup and deletes the oldest", async () => {
    // The limit is 1000 with two backups, and a record has over 600 characters, so no two share a
    // file. After five, the log holds count 4, the backups 3 and 2, and 0 and 1 are deleted.
    store = new LogStore(folder, {}, 1000, 2)
    for (let count = 0; count < 5; count++) {
      store.record("info", "event", {message: "x".repeat(600), count})
      await store.flush()
    }
    expect((await readdir(folder)).sort()).toEqual(["folivant.log", "folivant.log.1", "folivant.log.2"])
    expect(await readFile(`${store.file}.2`, "utf8")).toContain('"count":2')
  })
})

describe("pages", () => {
  let window: StandInWindow
  let pages: PageLogs
  const record = (level: string, event: string) => pages.record(window as never, {level, event})
  beforeEach(() => {
    window = desktop.createWindow()
    pages = new PageLogs(store, false)
    pages.watch(window as never)
  })

  it("may write a hundred records a second, none of them fatal", async () => {
    // These two are turned down for their level but use up two of the hundred, which leaves 98 of
    // the 150 that follow.
    record("fatal", "page.fatal")
    record("debug", "page.debug")
    for (let count = 0; count < 150; count++) record("info", "page.event")
    const all = await records()
    // The two that were refused count as well.
    expect(all.filter(({event}) => event === "page.event")).toHaveLength(98)
    // One warning stands for all 52 records over the limit, not one for each.
    expect(all.filter(({event}) => event !== "page.event")).toMatchObject([
      {event: "logging.renderer.rate_limited", level: "warn"},
    ])
  })

  it("leave a trail when they crash", async () => {
    await window.loadPage("index.html")
    record("info", "page.first")
    // The breadcrumb that follows carries the name of the last event the page logged before its
    // end.
    window.killPage()
    expect(await records()).toMatchObject([
      {event: "page.first", origin: "renderer", windowId: window.id, processId: 4711},
      {event: "crash.breadcrumb", stage: "page.first"},
      {event: "renderer.process.gone", reason: "killed", exitCode: 9},
    ])
  })
})

it("logs requests that fail, with one id from start to end of an operation", async () => {
  const window = desktop.createWindow() as never
  // The operation doesn't throw; its answer alone says that it failed, and the code in it must
  // reach the record.
  await observeRequest("files/writeFile", window, async () => ({success: false, code: "EEXIST"}))
  await observeRequest("files/writeFile", window, async () => ({success: true}))
  // This request succeeds without a trace: the four records expected below have none for it.
  await observeRequest("files/readFile", window, async () => "text")
  // The failure is passed on after it is logged, so it has to be caught here.
  await timeOperation("index", () => Promise.reject(new TypeError("broken"))).catch(() => {})
  const all = await records()
  expect(all).toMatchObject([
    {level: "error", event: "ipc.files.writeFile.failed", errorCode: "EEXIST"},
    {level: "info", event: "ipc.files.writeFile.complete"},
    {level: "info", event: "index.start"},
    {level: "error", event: "index.failed", errorType: "TypeError", message: "broken"},
  ])
  // The start of the operation is the third record and its failure the fourth.
  expect(all[3].operationId).toBe(all[2].operationId)
})

it("exports all files in one, the oldest first, but not among the logs", async () => {
  const {shell} = desktop
  const ipc = createIpc(shell.bridge, shell.windows, (_channel, _sender, answer) => answer())
  registerLoggingIpc(shell, ipc, store, new PageLogs(store, false))
  const exportLogs = () => desktop.invoke(desktop.createWindow(), logging.exportLogs.name)
  store.record("info", "newest")
  await store.flush()
  // The higher the number of a backup, the older it is, so the export has to begin with ".2".
  await writeFile(`${store.file}.1`, "older\n")
  await writeFile(`${store.file}.2`, "oldest\n")

  // No path has been chosen yet: the answer is false, not a failure.
  expect(await exportLogs()).toBe(false)
  // An export in the log folder itself is refused.
  desktop.savePath = join(folder, "export.jsonl")
  await expect(exportLogs()).rejects.toThrow("outside the log directory")
  desktop.savePath = join(desktop.userData, "export.jsonl")
  expect(await exportLogs()).toBe(true)
  // The dot doesn't match a line break, so the newest record must stand in the third line, right
  // after the two backups.
  expect(await readFile(desktop.savePath, "utf8")).toMatch(/^oldest\nolder\n.*"newest"/)
})
