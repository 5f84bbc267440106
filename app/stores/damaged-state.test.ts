/*
 * Runs whole windows of stores against a page host and real files, and checks that damaged or
 * deleted files cost no more than the values in them. Before each test, a first window opens a.md,
 * sets a view state and closes, which leaves four filled JSON files. A test then changes or
 * deletes something on disk, starts another window and compares what its stores hold or what
 * closing writes back. The variable stores points to the latest window, so each one is disposed
 * before the next starts.
 */
import {mkdir, readFile, rm, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {createPinia, disposePinia, type Pinia, setActivePinia} from "pinia"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {toFilePath} from "../../packages/core"
import * as application from "../../packages/core/channels/application"
import * as desktopWindow from "../../packages/core/channels/window"
import {startPageHost} from "../../testing/page-host"
import {documentsApi} from "../services"
import {
  FileNode,
  useAppStore,
  useDocumentViewStateStore,
  useEditorPreferencesStore,
  useFileTreeStore,
  useLayoutStore,
  useRecentOpenStore,
  useThemeStore,
  useWorkspaceStore,
} from "."

vi.mock("../themes/apply-theme")

let host: ReturnType<typeof startPageHost>
let notes: string
let stores: Pinia

/** A window that starts as the application's do. */
async function startWindow() {
  // A fresh Pinia carries nothing over in memory, so what a later window knows comes from the
  // files and the host.
  stores = createPinia()
  setActivePinia(stores)
  // The window id stays 1, as in the name of 1.open.windows.json.
  Object.assign(globalThis, {desktopBridge: host.openPage({"window-id": "1"})})
  await useLayoutStore(stores).initialize()
  await useAppStore(stores).init()
  await useAppStore(stores).load()
  await useWorkspaceStore(stores).openWorkSpace(notes)
}

async function closeWindow() {
  // The stores have to live until the workspace is closed and the application's files are saved,
  // so disposing comes last.
  await useWorkspaceStore(stores).closeWorkSpace("quit")
  await useAppStore(stores).save()
  disposePinia(stores)
}

/**
 * The first three lie in the host's appConfig folder, the last in the workspace's .folivant
 * folder; pathOf tells them apart by name.
 */
const stateFiles = ["settings.json", "state.json", "layout.json", "1.open.windows.json"]
const pathOf = (name: string) =>
  name === "1.open.windows.json" ? join(notes, ".folivant", name) : join(host.folder, "appConfig", name)
const read = async (name: string) => JSON.parse(await readFile(pathOf(name), "utf8"))
/**
 * Only the named top-level keys are replaced; the other values of the file stay as they were.
 */
const change = async (name: string, values: object) =>
  writeFile(pathOf(name), JSON.stringify({...(await read(name)), ...values}))

beforeEach(async () => {
  for (const method of ["log", "info", "warn", "error"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  host = startPageHost()
  host.answer(application.userDataFolder, () => host.folder)
  host.answer(desktopWindow.openWindowIdentities, () => ["1"])
  notes = host.path("notes")
  await mkdir(notes)
  await writeFile(join(notes, "a.md"), "a")
  await startWindow()
  await useFileTreeStore(stores).updateOpenedFiles(FileNode.file(toFilePath(join(notes, "a.md"))))
  useDocumentViewStateStore(stores).set(join(notes, "a.md"), {
    contentDigest: "1:1",
    hasSelection: true,
    selection: {anchor: 1, head: 1},
    scroll: {".page": {top: 1, left: 0}},
    updatedAt: 1,
  })
  await closeWindow()
})

afterEach(() => disposePinia(stores))

it.each([5, "x", true, [], {}, [5, null, [], {}], [[5], ["x", 5]], {x: 5, y: null, z: [{}]}])(
  "a window starts when every value is %j",
  async wrong => {
    for (const name of stateFiles) {
      const keys = Object.keys(await read(name))
      // With hardly any keys in a file, the test would pass without having damaged much.
      expect(keys.length).toBeGreaterThan(2)
      await change(name, Object.fromEntries(keys.map(key => [key, wrong])))
    }
    await startWindow()
    expect(useFileTreeStore(stores).workDir).toBe(notes)
    await useFileTreeStore(stores).updateOpenedFiles(FileNode.file(toFilePath(join(notes, "a.md"))))
    await closeWindow()
    // Closing has written a usable list again in place of the wrong value.
    expect((await read("state.json")).recentDirs[0]).toBe(notes)
  },
)

const tabs = () => useFileTreeStore(stores).opendFiles.map(tab => tab.name)

// Each row gives a file, the damage, a getter and the expected value. The getter runs after the
// start, because stores is another Pinia by then.
it.each<[string, object, () => unknown, unknown]>([
  ["settings.json", {"appearance.theme": 5}, () => useThemeStore(stores).curTheme, "github-light"],
  ["settings.json", {"editor.preferences": [1]}, () => useEditorPreferencesStore(stores).selectionMenu, true],
  ["state.json", {recentDirs: {}}, () => useRecentOpenStore(stores).recentFiles.length, 1],
  [
    "layout.json",
    {"layout.initialLeftPx": "wide"},
    () => useLayoutStore(stores).mergedLayout.initialLeftPx,
    300,
  ],
  ["1.open.windows.json", {openedPaths: {}}, tabs, []],
  ["1.open.windows.json", {pinnedPaths: 5, tabPresentations: [5, ["a.md"]]}, tabs, ["a.md"]],
])("%s with %j has the default there, and keeps the rest", async (name, wrong, value, expected) => {
  await change(name, wrong)
  await startWindow()
  expect(value()).toEqual(expected)
})

it("keeps the settings also when their folder was deleted meanwhile", async () => {
  await startWindow()
  // The save on closing has to make this folder again before it can write.
  await rm(join(host.folder, "appConfig"), {recursive: true})
  useEditorPreferencesStore(stores).setMinimapWidth(200)
  await closeWindow()
  expect(await read("settings.json")).toMatchObject({"editor.preferences": {minimapWidth: 200}})
  expect((await read("state.json")).recentDirs).toEqual([notes])
})

it("the tab of a deleted file comes back only while there is text for it", async () => {
  await rm(join(notes, "a.md"))
  await startWindow()
  expect(tabs()).toEqual([])
  await documentsApi.open(join(notes, "a.md"), {createOnSave: true})
  // Disposed without closeWindow, so neither the closing of the workspace nor the last save comes
  // between the open document and the next window.
  disposePinia(stores)
  await startWindow()
  expect(tabs()).toEqual(["a.md"])
})
