/*
 * Opens, saves and closes workspaces on a real folder and checks what the stores and the records
 * in `.folivant` hold afterwards. `beforeEach` makes a new page host and a `notes` folder with
 * four notes, `startWindow` plays a window with stores of its own, and `leaveRecord` plants
 * records as if other windows had been there. A record's file name carries a window's identity and
 * `open` or `closed`, which together with the living identities decides who gets its tabs. The
 * module variables are shared and refilled before each test, so the tests can't run side by side.
 */
import {chmod, mkdir, readdir, readFile, rename, symlink, utimes, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {createPinia, disposePinia, type Pinia, setActivePinia} from "pinia"
import {afterEach, beforeEach, describe, expect, it, vi} from "vitest"
import {toFilePath} from "../../../packages/core"
import * as application from "../../../packages/core/channels/application"
import * as desktopWindow from "../../../packages/core/channels/window"
import {eventually} from "../../../testing/eventually"
import {startPageHost} from "../../../testing/page-host"
import {useRecentOpenStore} from "../state"
import {FileNode, useFileTreeStore} from "../tree"
import {WorkspaceResult} from "../workspace-result"
import {useExtensionTabsStore} from "./extension-tabs"
import {useLayoutStore} from "./layout"
import {useWorkspaceStore} from "./workspace-store"

let host: ReturnType<typeof startPageHost>
let folder: string
/** What windows asked the host to open. */
let opened: unknown[]
/**
 * Identities the host reports as open windows. Closing a workspace takes none out, so a test that
 * needs a window gone replaces the array, and one that needs a foreign window alive pushes its
 * identity.
 */
let alive: string[]
/** The stores of every window of the test. */
let windows: Pinia[]

const file = (name: string) => toFilePath(join(folder, name))
const records = async (workspace = folder) => (await readdir(join(workspace, ".folivant"))).sort()

/** A new window with this identity. */
async function startWindow(id: string) {
  const stores = createPinia()
  setActivePinia(stores)
  windows.push(stores)
  const page = host.openPage({"window-id": id})
  // The bridge is a global, so a new window takes it over from the one before. The tests are done
  // with a window before they start the next.
  Object.assign(globalThis, {desktopBridge: page})
  alive.push(id)
  const window = {
    page,
    layout: useLayoutStore(stores),
    tree: useFileTreeStore(stores),
    workspace: useWorkspaceStore(stores),
    recent: useRecentOpenStore(stores),
    tabs: () => window.tree.opendFiles.map(tab => tab.name),
    open: async (...names: string[]) => {
      for (const name of names) await window.tree.updateOpenedFiles(FileNode.file(file(name)))
    },
  }
  await window.layout.initialize()
  return window
}

beforeEach(async () => {
  for (const method of ["log", "info", "warn", "error"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  host = startPageHost()
  opened = []
  windows = []
  alive = []
  host.answer(application.userDataFolder, () => host.folder)
  host.answer(desktopWindow.openWindowIdentities, () => alive)
  host.answer(desktopWindow.openWindow, options => void opened.push(options))
  folder = host.path("notes")
  await mkdir(file("sub"), {recursive: true})
  for (const name of ["a.md", "b.md", "c.md", "sub/d.md"]) await writeFile(file(name), name)
})

afterEach(() => {
  // Stops the stores' effects, so that watchers of a finished test don't run on into the next.
  for (const stores of windows) disposePinia(stores)
})

describe("a window's record", () => {
  it("stays out of version control", async () => {
    await mkdir(file(".git"))
    const window = await startWindow("1")
    await window.workspace.openWorkSpace(folder)
    expect(await readFile(file(".folivant/.gitignore"), "utf8")).toContain("*.windows.json\n")
  })

  it("brings back tabs, pins, expanded folders and panes", async () => {
    const first = await startWindow("1")
    await first.workspace.openWorkSpace(folder)
    await first.open("a.md", "b.md", "sub/d.md")
    await first.tree.updateOpenedFiles(FileNode.file(file("c.md")), "drop")
    // `b.md` has a tab already: opening it again makes it active and adds no second tab.
    await first.open("b.md")
    first.tree.togglePinned(file("a.md"))
    first.layout.updateLayout({initialLeftPx: 222})
    await first.workspace.closeWorkSpace("quit")
    // Quitting leaves the record `open`; a window that moves on to another folder leaves it
    // `closed`, as a later test shows.
    expect(await records()).toEqual(["1.open.windows.json"])
    const record = JSON.parse(await readFile(file(".folivant/1.open.windows.json"), "utf8"))
    expect(Object.keys(record).slice(0, 8)).toEqual([
      "workDir",
      "treeJson",
      "openedPaths",
      "keepWorkspacePaths",
      "tabPresentations",
      "activePath",
      "pinnedPaths",
      "layout.initialLeftPx",
    ])

    const {workspace, tree, tabs, layout} = await startWindow("1")
    await workspace.openWorkSpace(folder)
    expect(tabs()).toEqual(["a.md", "b.md", "d.md"])
    expect(tree.activeFile?.name).toBe("b.md")
    expect(tree.isPinned(file("a.md"))).toBe(true)
    expect(tree.treeManager!.findNode(file("sub"))!.isOpen).toBe(true)
    expect(layout.mergedLayout.initialLeftPx).toBe(222)
  })

  it("moves along with its folder", async () => {
    const first = await startWindow("1")
    await first.workspace.openWorkSpace(folder)
    await first.open("sub/d.md")
    await first.workspace.closeWorkSpace("close")
    alive = []
    const moved = host.path("moved")
    await rename(folder, moved)
    const {workspace, tree} = await startWindow("2")
    await workspace.openWorkSpace(moved)
    expect(tree.workDir).toBe(moved)
    // The tab was opened as `notes/sub/d.md` and has to come back as `moved/sub/d.md`, since the
    // old path is gone.
    expect(tree.opendFiles.map(tab => tab.path)).toEqual([toFilePath(join(moved, "sub/d.md"))])
    expect(tree.treeManager!.findNode(toFilePath(join(moved, "sub")))!.isOpen).toBe(true)
  })

  /** Root may write anywhere. */
  const isBarred = process.platform !== "win32" && process.getuid?.() !== 0
  // Each entry spoils `.folivant` in its own way. Those that rely on permission bits set `runs`,
  // as the bits don't hold back root; the others leave it undefined, which the strict comparison
  // with false lets run everywhere.
  const obstacles = [
    {what: "is a file", arrange: () => writeFile(file(".folivant"), "")},
    {what: "is a link to nowhere", arrange: () => symlink("nowhere", file(".folivant"))},
    {what: "lies elsewhere", arrange: () => symlink(host.folder, file(".folivant"), "junction")},
    {what: "can't be made", arrange: () => chmod(folder, 0o555), runs: isBarred},
    {what: "may only be read", arrange: () => mkdir(file(".folivant"), 0o555), runs: isBarred},
    {what: "is closed to the user", arrange: () => mkdir(file(".folivant"), 0), runs: isBarred},
  ]
  it.for(obstacles)(
    "isn't kept where its folder $what: the latest note comes back",
    async (obstacle, test) => {
      test.skip(obstacle.runs === false)
      await obstacle.arrange()
      // One obstacle makes the folder read-only, and its content can't be removed until writing is
      // allowed again.
      test.onTestFinished(() => chmod(folder, 0o755))
      // The second window gets `b.md`, the first of the recent files, just as the first window
      // did, so neither relies on a record.
      for (const id of ["1", "2"]) {
        const {workspace, recent, tabs} = await startWindow(id)
        recent.recentFiles = [file("b.md"), file("a.md")]
        expect(await workspace.openWorkSpace(folder)).toBe(WorkspaceResult.SUCCESS)
        expect(tabs()).toEqual(["b.md"])
        await workspace.closeWorkSpace()
      }
      // One obstacle links `.folivant` to the host's own folder. A record written through that
      // link would show up here.
      expect((await readdir(host.folder)).join()).not.toContain(".windows.json")
    },
  )

  /** A record as a window with one open tab leaves it. */
  async function leaveRecord(
    id: string,
    state: "open" | "closed",
    tab: string,
    age: number,
    more: string[] = [],
  ) {
    await mkdir(file(".folivant"), {recursive: true})
    const path = file(`.folivant/${id}.${state}.windows.json`)
    const openedPaths = [file(tab), ...more]
    await writeFile(path, JSON.stringify({workDir: folder, openedPaths, activePath: file(tab)}))
    const time = new Date(Date.now() - age * 1000)
    // Has to follow the write, which sets the time to now. `age` counts seconds, so 20 makes a
    // record older than 10 does.
    await utimes(path, time, time)
  }

  it("of another computer gives its tabs to the one window, but only of files in the folder", async () => {
    const outside = host.path("private.md")
    await writeFile(outside, "")
    await leaveRecord("3", "open", "a.md", 20, [file("b.md"), outside, `${folder}/../private.md`])
    await leaveRecord("5", "open", "b.md", 10, ["//elsewhere/share/x.md", "\\\\elsewhere\\share\\x.md"])
    await leaveRecord("7", "closed", "c.md", 30)
    const {workspace, tabs, tree} = await startWindow("9")
    await workspace.openWorkSpace(folder)
    // The open records are merged, newest first: `b.md` from 5, then `a.md` from 3, whose own
    // `b.md` is a duplicate. The private note, also when spelled through `..`, and the network
    // paths are dropped. The closed record of 7 gives nothing yet.
    expect(tabs()).toEqual(["b.md", "a.md"])
    expect(tree.activeFile?.name).toBe("b.md")
    expect(opened).toEqual([])
    await workspace.saveState()
    const left = ["3.open.windows.json", "5.open.windows.json", "7.closed.windows.json"]
    expect(await records()).toEqual([...left, "9.open.windows.json"])

    const second = await startWindow("11")
    await second.workspace.openWorkSpace(folder)
    // The records of 3 and 5 still lie there, but their tabs aren't handed out a second time; the
    // closed window 7 is next.
    expect(second.tabs()).toEqual(["c.md"])
  })

  it("comes back to the window that closed, whatever others have done since", async () => {
    // Window 9 gets its own record back although that of 5 is newer. In its own record a path
    // outside the folder counts, as `other.txt` shows, but a network path still doesn't.
    await leaveRecord("9", "closed", "a.md", 20, [host.path("other.txt"), "//elsewhere/share/x.md"])
    await writeFile(host.path("other.txt"), "")
    await leaveRecord("5", "open", "b.md", 10)
    const {workspace, tabs, page} = await startWindow("9")
    const asked: unknown[] = []
    page.interfere = (_channel, args, ask) => {
      asked.push(args)
      return ask()
    }
    await workspace.openWorkSpace(folder)
    expect(tabs()).toEqual(["a.md", "other.txt"])
    // The system would hand the user's login to that machine.
    expect(JSON.stringify(asked)).not.toContain("elsewhere")
    expect(await records()).toEqual(["5.open.windows.json", "9.open.windows.json"])
  })

  it("stays with a window that is alive", async () => {
    await leaveRecord("3", "open", "a.md", 10)
    await leaveRecord("7", "closed", "c.md", 30)
    // Window 3 now counts as alive, so its open record isn't up for taking, though it is newer
    // than the closed one of 7.
    alive.push("3")
    const {workspace, tabs} = await startWindow("9")
    await workspace.openWorkSpace(folder)
    expect(tabs()).toEqual(["c.md"])
    expect(opened).toEqual([])
    // The closed record of 7 is gone once its tabs are taken, unlike the open records that were
    // merged two tests above.
    expect(await records()).toEqual(["3.open.windows.json", "9.open.windows.json"])
  })
})

it("knows which folder it could not open, until it has one", async () => {
  const {workspace} = await startWindow("1")
  // A path that doesn't exist and one that is a file fail alike, and the second replaces the first
  // as `missingFolder`.
  for (const path of [file("gone"), file("a.md")]) {
    expect(await workspace.openWorkSpace(path)).toBe(WorkspaceResult.FILE_SYSTEM_ERROR)
    expect(workspace.missingFolder).toBe(path)
  }
  await workspace.openWorkSpace(folder)
  expect(workspace.missingFolder).toBeUndefined()
})

it("follows a note into its own folder, and leaves other files alone", async () => {
  const elsewhere = host.path("elsewhere")
  await mkdir(elsewhere)
  for (const name of ["x.md", "x.txt", "kept.md"]) await writeFile(join(elsewhere, name), "")
  const {workspace, tree, open, tabs} = await startWindow("1")
  await workspace.openWorkSpace(folder)
  await open("a.md")
  await tree.updateOpenedFiles(FileNode.file(toFilePath(join(elsewhere, "x.txt"))))
  await tree.updateOpenedFiles(
    Object.assign(FileNode.file(toFilePath(join(elsewhere, "kept.md"))), {keepWorkspace: true}),
  )
  await workspace.saveState()
  expect(tree.workDir).toBe(folder)

  // A note without `keepWorkspace` is what moves the window; the text file and the kept note above
  // left it where it was.
  await tree.updateOpenedFiles(FileNode.file(toFilePath(join(elsewhere, "x.md"))))
  // The move may go on after the file has opened, so the test waits for its traces on disk.
  await eventually(async () => expect(await records(elsewhere)).toEqual(["1.open.windows.json"]))
  expect(tree.workDir).toBe(elsewhere)
  expect(tabs()).toEqual(["a.md", "x.txt", "kept.md", "x.md"])
  await eventually(async () => expect(await records()).toEqual(["1.closed.windows.json"]))
})

describe("tabs", () => {
  it("give way to the one shown last, extensions included", () => {
    const extensions = useExtensionTabsStore(createPinia())
    extensions.showDocument("a")
    extensions.openPlugin("theme:store")
    extensions.showDocument("b")
    extensions.openWorkspace("notes", "board")
    expect(extensions.workspacePluginId).toBe("notes")
    extensions.closePlugin("workspace:notes:board")
    // Null means that a document is in front: `b` was shown just before the board. With `b` closed
    // too, `theme:store` was shown last and becomes active, while the call returns `a`, the
    // document that is left.
    expect(extensions.activeId).toBeNull()
    expect(extensions.closeDocumentTab("b", true)).toBe("a")
    expect(extensions.activeId).toBe("theme:store")
  })

  it("of a deleted file close with it; a failed deletion changes nothing", async () => {
    const {workspace, tree, open, tabs} = await startWindow("1")
    await workspace.openWorkSpace(folder)
    await open("a.md", "sub/d.md")
    await expect(tree.deleteNode(FileNode.file(file("missing.md")))).rejects.toThrow()
    expect(tabs()).toEqual(["a.md", "d.md"])
    // Deleting the folder `sub` also closes the tab of `d.md` inside it, and `a.md` becomes active
    // in its place.
    await tree.deleteNode(tree.treeManager!.findNode(file("sub"))!)
    expect(tabs()).toEqual(["a.md"])
    expect(tree.activeFile?.name).toBe("a.md")
  })
})
