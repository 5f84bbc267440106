/*
 * Runs the theme store together with the app and plugin market stores over theme manifests that a
 * test writes to disk. Applying a stylesheet is mocked, so a test decides whether it succeeds,
 * fails or stays pending. Manifests have to be written before a window is started, because its
 * start reads the plugins. The assertions compare the chosen theme with the displayed one and
 * check the issue that explains a difference.
 */
import {mkdir, readFile, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {createPinia, setActivePinia} from "pinia"
import {beforeEach, expect, it, vi} from "vitest"
import * as application from "../../../packages/core/channels/application"
import * as updater from "../../../packages/core/channels/updater"
import {startPageHost} from "../../../testing/page-host"
import {applyThemeStylesheet} from "../../themes/apply-theme"
import {useAppStore} from "../app-store"
import {usePluginMarketStore} from "../plugin-market/plugin-market"
import {useThemeStore} from "./theme"

vi.mock("../../themes/apply-theme")

let folder: string

/**
 * The fields in `more` are spread last, so they can add to the manifest or override its defaults.
 */
async function putOnDisk(id: string, theme: object, more: object = {}) {
  const manifest = {id, name: id, version: "1.0.0", kind: "theme", theme, supportedExtensions: [], ...more}
  await mkdir(join(folder, "remote-plugins", id), {recursive: true})
  await writeFile(
    join(folder, "remote-plugins", id, "manifest.json"),
    JSON.stringify({enabledByDefault: true, ...manifest}),
  )
}

/**
 * Each call makes a new Pinia, so a second call acts as a restart over the same folder.
 * `beforePlugins` is captured between loading the settings and reading the plugins, when a
 * plugin's theme can't be judged yet.
 */
async function startWindow() {
  setActivePinia(createPinia())
  const app = useAppStore()
  await app.init()
  await app.load()
  const plugins = usePluginMarketStore()
  const themes = useThemeStore()
  const beforePlugins = {theme: themes.curTheme, issue: themes.compatibilityIssue}
  await plugins.refreshAvailablePlugins(false)
  return {app, plugins, themes, beforePlugins}
}

beforeEach(async () => {
  for (const method of ["log", "warn", "error"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  const host = startPageHost()
  folder = host.folder
  host.answer(application.userDataFolder, () => folder)
  host.answer(application.remotePluginFolder, () => join(folder, "remote-plugins"))
  // With this version, a plugin whose `minAppVersion` is 2.0.0 is incompatible.
  host.answer(updater.getVersion, () => "1.0.0")
  Object.assign(globalThis, {desktopBridge: host.openPage()})
  // The reset drops a rejection left by an earlier test. The result must be true, since
  // `reconcileTheme` returns on a false one without changing the displayed theme.
  vi.mocked(applyThemeStylesheet).mockReset().mockResolvedValue(true)
})

it("takes a theme by its own id and by its plugin's", async () => {
  await putOnDisk("theme-paper", {apiVersion: 1})
  await putOnDisk("theme-press", {id: "newsprint", apiVersion: 1})
  const {themes} = await startWindow()
  const choices = {
    "theme-github-dark": "github-dark",
    paper: "paper",
    "theme-paper": "paper",
    "theme-press": "newsprint",
  }
  for (const [given, chosen] of Object.entries(choices)) {
    await themes.setTheme(given)
    expect([themes.preferredTheme, themes.curTheme]).toEqual([chosen, chosen])
  }
})

it("shows the default theme for one that can't be used, says why, and keeps the choice", async () => {
  await putOnDisk("off", {apiVersion: 1})
  await putOnDisk("later", {apiVersion: 2})
  await putOnDisk("undeclared", {})
  await putOnDisk("demanding", {apiVersion: 1}, {minAppVersion: "2.0.0"})
  await putOnDisk("torn", {apiVersion: 1})
  const {app, plugins, themes} = await startWindow()
  await plugins.disablePlugin("off")
  // Of the themes below only "torn" gets as far as its stylesheet; `obstacle` finds an issue with
  // the others first.
  vi.mocked(applyThemeStylesheet).mockRejectedValue(new Error("No such file"))
  const issues = {
    gone: {kind: "unavailable"},
    off: {kind: "unavailable"},
    later: {kind: "incompatible", plugin: {reason: "theme-api", action: "update-app"}},
    undeclared: {kind: "incompatible", plugin: {reason: "theme-api", action: "update-theme"}},
    demanding: {kind: "incompatible", plugin: {reason: "app-version"}},
    torn: {kind: "load-error", detail: "No such file"},
  }
  for (const [id, issue] of Object.entries(issues)) {
    await themes.setTheme(id)
    expect(themes.curTheme).toBe("github-light")
    expect(themes.compatibilityIssue).toMatchObject({themeId: id, ...issue})
    await app.saveSetting()
    const saved = JSON.parse(await readFile(join(folder, "appConfig/settings.json"), "utf8"))
    // The file holds the choice, not the github-light that is displayed.
    expect(saved["appearance.theme"]).toBe(id)
  }

  vi.mocked(applyThemeStylesheet).mockResolvedValue(true)
  // "torn" was chosen last in the loop, so it is still preferred. Its failure left an issue
  // behind, which keeps `reconcileTheme` from taking its shortcut for an unchanged theme.
  await themes.reconcileTheme()
  expect([themes.curTheme, themes.compatibilityIssue]).toEqual(["torn", null])

  const restarted = await startWindow()
  expect(restarted.beforePlugins.issue).toBeNull()
  await restarted.themes.reconcileTheme()
  expect(restarted.themes.curTheme).toBe("torn")
})

it("ends with the theme that was chosen last, however long the others take", async () => {
  await putOnDisk("slow", {apiVersion: 1})
  await putOnDisk("quick", {apiVersion: 1})
  const {themes} = await startWindow()
  let fail = (_: Error) => {}
  const slow = new Promise<boolean>((_, reject) => {
    // The promise runs this function at once, so `fail` rejects `slow` from here on.
    fail = reject
  })
  vi.mocked(applyThemeStylesheet).mockImplementation(async ({pluginId}) =>
    pluginId === "slow" ? slow : true,
  )
  // Not awaited: the call runs up to the pending stylesheet, and the next choice then raises the
  // generation above its own.
  const choosing = themes.setTheme("slow")
  await themes.setTheme("quick")
  fail(new Error("Too late"))
  // Waits until the late rejection has been handled. It doesn't throw, because `reconcileTheme`
  // catches it and then drops the outcome as outdated.
  await choosing
  expect([themes.curTheme, themes.compatibilityIssue]).toEqual(["quick", null])
})
