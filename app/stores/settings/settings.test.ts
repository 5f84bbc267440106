/*
 * Runs the settings stores against real files in the folder of a page host. `startWindow` stands
 * for one application window: it has a Pinia of its own, while the files are shared, so what a
 * later window knows must have come from disk. The tests cover the order and merging of keys,
 * damaged and unwritable files, the repair of wrong values, and the preferences model with
 * overlapping saves. Store calls go to the window that is active, which is the last one started
 * unless `use` is called.
 */
import {mkdir, readdir, readFile, rm, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {createPinia, setActivePinia} from "pinia"
import {beforeEach, describe, expect, it, onTestFinished, vi} from "vitest"
import * as application from "../../../packages/core/channels/application"
import {startPageHost} from "../../../testing/page-host"
import {useAppStore} from "../app-store"
import {useDocumentViewStateStore} from "../state/document-view-state"
import {useRecentOpenStore} from "../state/recent-open"
import {useEditorPreferencesStore} from "./editor-preferences"
import {normalizeGraphForces} from "./graph-forces"
import {useLanguageStore} from "./language"
import {createPreferencesModel} from "./preferences-model"
import {editorPreferences} from "./settings-table"
import {useThemeStore} from "./theme"

// Setting a theme then doesn't run the real code that applies it.
vi.mock("../../themes/apply-theme")

let folder: string

/**
 * Reads `folder` at each call, as every test gets another one.
 */
const file = (name: string) => join(folder, "appConfig", name)
const read = async (name: string) => JSON.parse(await readFile(file(name), "utf8"))

/** A window that has started; later calls of stores are its own. */
async function startWindow() {
  const stores = createPinia()
  // Stores called without an argument are looked up in the active Pinia, so this must precede
  // `useAppStore`.
  setActivePinia(stores)
  const app = useAppStore()
  await app.init()
  await app.load()
  return {app, use: () => setActivePinia(stores)}
}

beforeEach(() => {
  for (const method of ["log", "warn", "error"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  const host = startPageHost()
  folder = host.folder
  host.answer(application.userDataFolder, () => folder)
  // Has to be in place before a window starts, since the stores reach the host through it.
  Object.assign(globalThis, {desktopBridge: host.openPage()})
})

describe("the settings file", () => {
  it("holds its keys in their order, and comes back", async () => {
    const {app} = await startWindow()
    // Starting already creates the file, still without any keys.
    expect(await readFile(file("settings.json"), "utf8")).toBe("{}")
    useEditorPreferencesStore().setMinimapWidth(200)
    useLanguageStore().setLocale("zh-CN")
    await useThemeStore().setTheme("theme-github-dark")
    await app.save()
    // Comparing arrays also checks the order of the keys.
    expect(Object.keys(await read("settings.json"))).toEqual([
      "plugins.installed",
      "plugins.enabled",
      "markdown.shortcuts",
      "markdown.images",
      "editor.preferences",
      "appearance.theme",
      "appearance.language",
      "outline.showAutoNumber",
      "graph.forces",
    ])
    // Here the order isn't checked, only that no key is missing.
    expect(Object.keys((await read("settings.json"))["editor.preferences"])).toEqual(
      expect.arrayContaining([...Object.keys(editorPreferences), "syncSplitScroll"]),
    )

    // A new Pinia holds none of the values set above, so they can only come from the file.
    await startWindow()
    expect(useEditorPreferencesStore().minimapWidth).toBe(200)
    expect(useLanguageStore().locale).toBe("zh-CN")
    // The theme was set with the prefix "theme-", which `curTheme` doesn't carry.
    expect(useThemeStore().curTheme).toBe("github-dark")
  })

  it("keeps what another window changed meanwhile", async () => {
    const first = await startWindow()
    // Both windows start before either saves, so neither has seen the other's changes. This one is
    // active from here on.
    const second = await startWindow()
    useEditorPreferencesStore().setMinimapWidth(200)
    useEditorPreferencesStore().syntaxOptions.extended.items.toc = false
    useLanguageStore().setLocale("zh-CN")
    useRecentOpenStore().setCurrentDir("/second")
    useDocumentViewStateStore().set("/b.md", {updatedAt: 2} as never)
    await second.app.save()

    // Without this the following calls would change the second window's stores again.
    first.use()
    useEditorPreferencesStore().update({...useEditorPreferencesStore().dump(), spellcheck: true})
    useEditorPreferencesStore().syntaxOptions.extended.items.math = false
    useRecentOpenStore().setCurrentDir("/first")
    useDocumentViewStateStore().set("/a.md", {updatedAt: 1} as never)
    await first.app.save()
    const settings = await read("settings.json")
    // The first window still has the initial width of 96: the 200 must survive from the file.
    expect(settings["editor.preferences"]).toMatchObject({minimapWidth: 200, spellcheck: true})
    // Merging reaches into nested records: each window changed another item of the same group.
    expect(settings["editor.preferences"].syntaxOptions.extended.items).toMatchObject({
      toc: false,
      math: false,
      emoji: true,
    })
    expect(settings["appearance.language"]).toBe("zh-CN")
    const state = await read("state.json")
    // The saving window's own entry leads, and the other's follows.
    expect(state.recentDirs).toEqual(["/first", "/second"])
    expect(Object.keys(state.documentViewStates).sort()).toEqual(["/a.md", "/b.md"])
  })

  it("survives windows that save at the same time", async () => {
    const windows = []
    for (let n = 0; n < 6; n++) {
      windows.push((await startWindow()).app)
      // Goes to the window started just before, so each of the six holds one file of its own.
      useRecentOpenStore().setCurrentFile(`/${n}.md`)
    }
    await Promise.all(windows.map(app => app.saveState()))
    // Sorted, because the order in which the saves finish doesn't matter here.
    expect((await read("state.json")).recentFiles.sort()).toEqual([0, 1, 2, 3, 4, 5].map(n => `/${n}.md`))
  })

  it("is kept aside when it can't be read", async () => {
    await startWindow()
    // Cut off in the middle, so it isn't valid JSON. The start before it created the folder.
    await writeFile(file("settings.json"), '{"appearance.language": "zh-CN", ')
    const {app} = await startWindow()
    expect(useEditorPreferencesStore().autoSave).toBe(true)
    await app.saveSetting()
    // Nine is the number of keys in the settings table: the file is complete again.
    expect(Object.keys(await read("settings.json"))).toHaveLength(9)
    const copy = (await readdir(join(folder, "appConfig"))).find(name =>
      name.startsWith("settings.json.damaged"),
    )
    // The damaged text itself must be in the copy.
    expect(await readFile(file(copy!), "utf8")).toContain("zh-CN")
  })

  it("says when it can't be written", async () => {
    const {app} = await startWindow()
    const raise = vi.fn()
    vi.stubGlobal("dispatchEvent", raise)
    onTestFinished(() => void vi.unstubAllGlobals())
    await rm(file("settings.json"))
    // A folder in the file's place makes writing fail.
    await mkdir(file("settings.json"))
    useEditorPreferencesStore().setMinimapWidth(200)
    await app.saveSetting()
    expect(raise.mock.lastCall?.[0].detail).toMatchObject({title: "Your settings could not be saved"})
  })
})

describe("values of the wrong kind", () => {
  const preferencesFrom = async (stored: object) => {
    // The first start creates the folder to write into; the second reads the record.
    await startWindow()
    await writeFile(file("settings.json"), JSON.stringify({"editor.preferences": stored}))
    await startWindow()
    return useEditorPreferencesStore().dump()
  }

  // Missing values don't all become initial ones. `selectionMenu` starts as true but reads as off
  // when absent, whereas `autoSave` has an `absent` value of true. Likewise `referenceLocation`
  // starts as "project" but becomes "document". Numbers are rounded or clamped: 2.5 seconds give
  // 3, and a width of 20 gives 48.
  it.each([
    [
      {syncSplitScroll: false},
      {
        splitScrollMode: "off",
        selectionMenu: false,
        codeLineNumber: false,
        autoSave: true,
        plantumlServer: "",
      },
    ],
    [{autoSaveInterval: 0}, {autoSaveInterval: 1, referenceLocation: "document"}],
    [{autoSaveInterval: 1e9}, {autoSaveInterval: 86_400}],
    [
      {autoSaveInterval: 2.5, documentLoadTimeoutSeconds: 500, splitRatio: 0.95, minimapWidth: 20},
      {autoSaveInterval: 3, documentLoadTimeoutSeconds: 120, splitRatio: 0.8, minimapWidth: 48},
    ],
    [{splitScrollMode: "sideways"}, {splitScrollMode: "off", syncSplitScroll: false}],
  ])("%j", async (stored, expected) => expect(await preferencesFrom(stored)).toMatchObject(expected))

  // 25 is clamped to 20, 99.6 is rounded to the step of 1, and "x" as well as the missing
  // attraction give the initial values.
  it("become allowed forces of the graph", () =>
    expect(normalizeGraphForces({repulsion: 25, linkLength: 99.6, center: "x"})).toEqual({
      center: 0.52,
      repulsion: 20,
      attraction: 1,
      linkLength: 100,
    }))
})

it("remembers the views of the 200 documents that were seen last", async () => {
  await startWindow()
  const views = useDocumentViewStateStore()
  // Makes 201 entries, one too many; number 0 has the lowest `updatedAt` and is dropped.
  for (let n = 0; n <= 200; n++) views.set(`/${n}.md`, {updatedAt: n} as never)
  expect(views.get("/0.md")).toBeUndefined()
  expect(views.get("/1.md")).toBeDefined()
})

describe("preferences that are being edited", () => {
  const stored = async () => (await read("settings.json"))["editor.preferences"]

  async function openPreferences(apply = async () => {}) {
    await startWindow()
    const preferences = createPreferencesModel({
      apply,
      // Only bold on "Mod-i" counts as a conflict.
      hasConflict: keyOf => keyOf("inline.bold") === "Mod-i",
    })
    // Takes the stores' values as the state that later changes are compared with.
    preferences.open()
    return preferences
  }

  it("are saved one after the other, those too that change during a save", async () => {
    let finish = () => {}
    const applied = new Promise<void>(resolve => {
      finish = resolve
    })
    let running = 0
    const {model, save} = await openPreferences(async () => {
      // Would be 2 if the second save were applied before the first had finished.
      expect(++running).toBe(1)
      await applied
      running--
    })
    model.spellcheck = true
    const first = save()
    // Changed outside the model. The second save must keep it, as only the model's own changes are
    // laid over the stores.
    useEditorPreferencesStore().setEditingMode("source")
    model.showHardBreaks = true
    // The check of the folders trims the spaces, so "notes" is stored.
    model.wikiPathPriorities = [" notes "]
    const second = save()
    // Until now the first `apply` is held up, so both saves overlap.
    finish()
    await Promise.all([first, second])
    expect(await stored()).toMatchObject({
      spellcheck: true,
      showHardBreaks: true,
      editingMode: "source",
      wikiPathPriorities: ["notes"],
    })
  })

  it("are written although an editor refuses them", async () => {
    const {model, save} = await openPreferences(() => Promise.reject(new Error("No editor")))
    model.spellcheck = true
    // `save` waits for the file before it rejects, so the file can be read right after.
    await expect(save()).rejects.toThrow("No editor")
    expect(await stored()).toMatchObject({spellcheck: true})
  })

  it("leave out what can't be used", async () => {
    const {model, save} = await openPreferences()
    // A conflict holds back all shortcuts, and "custom" without a folder holds back the image
    // location. The rest of a save would still go through.
    model.shortcuts = {"inline.bold": "Mod-i"}
    model.imageLocation = "custom"
    await save()
    expect(await read("settings.json")).toMatchObject({
      "markdown.shortcuts": {},
      "markdown.images": {location: "project"},
    })
    // Only the link's key is stored, since a key equal to the command's own is left out.
    model.shortcuts = {"inline.bold": "Mod-b", "inline.link": "Mod-l"}
    // The model's "custom" already counts as saved. It still reaches the store now, because
    // location and folder are taken from the model together.
    model.customImageDirectory = "/images"
    await save()
    expect(await read("settings.json")).toMatchObject({
      "markdown.shortcuts": {"inline.link": "Mod-l"},
      "markdown.images": {location: "custom", customDirectory: "/images"},
    })
  })
})
