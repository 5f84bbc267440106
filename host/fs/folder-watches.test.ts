import {execFileSync} from "node:child_process"
import type {FSWatcher} from "node:fs"
import {mkdir, mkdtemp, rename, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {toFilePath} from "../../packages/core"
import type {ShellWindow} from "../../shell"
import {eventually} from "../../testing/eventually"
import {otherProgram} from "../../testing/other-program"
import {writeExistingDocument} from "../documents"
import {FolderWatches} from "./folder-watches"

const systemWatches = vi.hoisted((): FSWatcher[] => [])
vi.mock("node:fs", async importOriginal => {
  const fs = await importOriginal<typeof import("node:fs")>()
  const watch = (...args: Parameters<typeof fs.watch>) => {
    const watcher = fs.watch(...args)
    systemWatches.push(watcher)
    return watcher
  }
  return {...fs, watch}
})

class TestWindow {
  isDestroyed = false
  events: string[] = []
  readonly listeners = new Set<() => void>()
  onClosed = (listener: () => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }
  onPageLeft = () => () => {}
  close() {
    this.isDestroyed = true
    for (const listener of this.listeners) listener()
  }
  get shell() {
    return this as unknown as ShellWindow
  }
}

let folder: string
let watches: FolderWatches
let refresh: (path: string) => Promise<void>
const windows: TestWindow[] = []
function one() {
  const window = new TestWindow()
  windows.push(window)
  return window
}

const at = (...names: string[]) => join(folder, ...names)
/** What another program does in the folder. */
const other = (script: string) => otherProgram(folder, script)

beforeEach(async () => {
  vi.spyOn(console, "info").mockImplementation(() => {})
  folder = toFilePath(await mkdtemp(join(tmpdir(), "folivant-watch-"))) // as the windows name it
  refresh = async () => {}
  watches = new FolderWatches({
    refresh: path => refresh(path),
    send: (window, event) => {
      const subject = event.event === "error" ? event.error : event.path.slice(folder.length + 1)
      ;(window as unknown as TestWindow).events.push(`${event.event} ${subject}`)
    },
  })
})
afterEach(async () => {
  // Windows doesn't let go of a folder that is being watched.
  for (const window of windows.splice(0)) window.close()
  vi.restoreAllMocks()
  await rm(folder, {recursive: true, force: true})
})

/** Waits for a state, also on a machine that is busy with other tests. */

let markers = 0

/** Makes a marker file and waits until the window has heard of it: then it has heard of all before, too. */
async function settled(window: TestWindow) {
  const marker = `marker-${markers++}`
  await writeFile(at(marker), "")
  await eventually(() => expect(window.events).toContain(`addFile ${marker}`))
  return window.events.splice(0).filter(event => !event.includes("marker"))
}

it("reports each file of a large copy once", async () => {
  const source = await mkdtemp(join(tmpdir(), "folivant-copied-"))
  const names = Array.from({length: 2000}, (_, index) => `note ${index}.md`)
  await Promise.all(names.map((name, index) => writeFile(join(source, name), "x".repeat(index))))
  const window = one()
  await watches.watchDirectory(folder, window.shell)
  await other(`fs.cpSync(${JSON.stringify(source)}, "copy", {recursive: true})`)
  // A copy that is held up in the middle of a file changes it once more. Windows says when it has kept too much to itself.
  const excused = process.platform === "win32" ? /^(change|error)/ : /^change/
  const events = (await settled(window)).filter(event => !excused.test(event))
  expect(events.sort()).toEqual(["addDir copy", ...names.map(name => `addFile copy/${name}`)].sort())
  await rm(source, {recursive: true})
})

it("follows what happens in folders that appear, move and go", async () => {
  await writeFile(at("old.md"), "")
  const window = one()
  await watches.watchDirectory(folder, window.shell)

  await other(`fs.mkdirSync("a/b/c", {recursive: true}); fs.writeFileSync("a/b/c/deep.md", "1")`)
  expect(await settled(window)).toEqual(["addDir a", "addDir a/b", "addDir a/b/c", "addFile a/b/c/deep.md"])
  await other(`fs.appendFileSync("a/b/c/deep.md", "2")`)
  expect(await settled(window)).toEqual(["change a/b/c/deep.md"])
  await other(`fs.renameSync("a", "z")`)
  expect(await settled(window)).toEqual([
    "delDir a",
    "addDir z",
    "addDir z/b",
    "addDir z/b/c",
    "addFile z/b/c/deep.md",
  ])
  // Archives and copies give a folder its rights and time last.
  await other(`fs.chmodSync("z/b", 0o700); fs.utimesSync("z/b", 1e9, 1e9)`)
  expect(await settled(window)).toEqual([])
  await other(`fs.appendFileSync("z/b/c/deep.md", "3"); fs.rmSync("old.md")`)
  expect((await settled(window)).sort()).toEqual(["change z/b/c/deep.md", "delFile old.md"])
  await other(`fs.rmSync("z", {recursive: true}); fs.mkdirSync("z"); fs.writeFileSync("z/new.md", "1")`)
  // Seen in time, the old folder goes first; seen late, only what is in it has changed.
  const events = await settled(window)
  expect(events.lastIndexOf("addFile z/new.md")).toBeGreaterThan(events.lastIndexOf("delDir z"))
  await other(`fs.appendFileSync("z/new.md", "2")`)
  expect(await settled(window)).toEqual(["change z/new.md"])
})

it("reports a replaced file as changed, and no temporary files", async () => {
  await writeFile(at("a.md"), "one")
  await writeFile(at("b.md"), "one")
  const window = one()
  await watches.watchDirectory(folder, window.shell)
  await writeExistingDocument(at("a.md"), "two")
  await rm(at("b.md"))
  await writeFile(at("b.md"), "two")
  const events = await settled(window)
  expect(events).toEqual(expect.arrayContaining(["change a.md", "change b.md"]))
  expect(events.filter(event => /^del|tmp/.test(event))).toEqual([])
})

it("lets documents follow before it tells the windows", async () => {
  const window = one()
  const heardBefore: string[][] = []
  await watches.watchDirectory(folder, window.shell)
  refresh = async path => {
    if (path === at("a.md")) heardBefore.push([...window.events])
  }
  await writeFile(at("a.md"), "")
  expect(await settled(window)).toEqual(["addFile a.md"])
  expect(heardBefore).toEqual([[]])
})

it("goes on hearing of folders that are left and watched anew while others are", async () => {
  const names = ["a", "b", "c", "d", "e", "f"]
  const window = one()
  const watchAnew = async (name: string) => {
    await mkdir(at(name))
    for (let time = 0; time < 20; time++) {
      watches.unwatch(at(name), window.shell)
      await watches.watchDirectory(at(name), window.shell)
    }
    await writeFile(at(name, "new.md"), "")
  }
  await Promise.all(names.map(watchAnew))
  await eventually(() => {
    for (const name of names) expect(window.events).toContain(`addFile ${name}/new.md`)
  })
})

it("begins anew when the system ends a watch, and tells that changes may be missing", async () => {
  await mkdir(at("a"))
  const window = one()
  await watches.watchDirectory(folder, window.shell)
  const watch = systemWatches.at(-1)!
  watch.close()
  watch.emit("error", new Error("The drive has failed"))
  await eventually(() => expect(window.events).toEqual([expect.stringContaining("error ")]))
  await writeFile(at("a", "new.md"), "")
  await eventually(() => expect(window.events).toContain("addFile a/new.md"))
})

it("serves two windows that ask at the same moment, and each on its own", async () => {
  const [first, second, third] = [one(), one(), one()]
  const asked = [first, second, third].map(window => watches.watchDirectory(folder, window.shell))
  watches.unwatch(folder, third.shell)
  await Promise.all(asked)

  await writeFile(at("a.md"), "")
  expect(await settled(first)).toEqual(["addFile a.md"])
  expect(second.events).toContain("addFile a.md")
  expect(third.events).toEqual([])

  first.close()
  await writeFile(at("b.md"), "")
  expect(await settled(second)).toContain("addFile b.md")
  expect(watches.releaseWatch(folder)).toBe(false)
  expect(watches.unwatch(folder, second.shell)).toBe(true)
})

it("stops a watch that everybody left while it was being set up", async () => {
  const unsubscribe = vi.fn()
  const folderLeft = vi.fn()
  let finish = () => {}
  watches = new FolderWatches({
    observer: {fileChanged() {}, folderChanged() {}, folderLeft},
    refresh: async () => {},
    send: () => {},
    watch: () => new Promise(resolve => (finish = () => resolve({unsubscribe}))),
  })
  const window = one()
  const asked = watches.watchDirectory(folder, window.shell)
  watches.unwatch(folder, window.shell)
  finish()
  await asked
  await eventually(() => expect(unsubscribe).toHaveBeenCalledOnce())
  expect(folderLeft).toHaveBeenCalledWith(folder)
})

it("rejects a folder that is not there, and watches it once it is", async () => {
  const window = one()
  await expect(watches.watchDirectory(at("none"), window.shell)).rejects.toThrow("ENOENT")
  await writeFile(at("file"), "")
  await expect(watches.watchDirectory(at("file"), window.shell)).rejects.toThrow("ENOTDIR")
  expect(window.listeners.size).toBe(0)
  await mkdir(at("none"))
  await watches.watchDirectory(at("none"), window.shell)
  await rename(at("file"), at("none", "file"))
  await eventually(() => expect(window.events).toEqual(["addFile none/file"]))
})

it.runIf(process.platform === "linux")("finds what the system kept to itself in a storm", async () => {
  const count = 20_000 // more than the system keeps for us
  await mkdir(at("many"))
  for (let n = 0; n < count; n += 500)
    await Promise.all(Array.from({length: 500}, (_, index) => writeFile(at("many", `${n + index}`), "")))
  const window = one()
  await watches.watchDirectory(folder, window.shell)
  execFileSync("rm", ["-r", at("many")]) // nothing is read meanwhile
  await eventually(() => expect(window.events).toContain("delFile many"))
})
