import {afterEach, beforeEach, expect, it} from "vitest"
import {
  installerUrl,
  NO_ONLINE_SERVICES,
  normalizeRegion,
  pluginAssetPath,
  pluginAssetUrl,
  pluginReleaseUrl,
  replaceServiceConfig,
  rewriteInstallerUrl,
  serviceConfig,
  serviceUrl,
  websiteUrl,
} from "./index"

const shipped = structuredClone(serviceConfig)

beforeEach(() =>
  replaceServiceConfig({
    websiteBase: "https://www.example/",
    serviceBases: {global: "https://api.example/v1/", china: "https://api.cn.example/v1/"},
    resourceBases: {global: "https://files.example/", china: "https://files.cn.example/"},
    chinaMirrorOrigin: "https://mirror.example",
    legacyBackendOrigin: "https://old.example",
    githubOrigin: "https://code.example",
    githubRawOrigin: "https://raw.example",
    releaseRepository: "folivant/app",
    formerReleaseRepository: "someone/notes",
    pluginRepository: "folivant/plugins",
  }),
)
afterEach(() => replaceServiceConfig(shipped))

it("reads the names of the regions", () => {
  expect(["china", "gitee", "global", "github"].map(normalizeRegion)).toEqual([
    "china",
    "china",
    "github",
    "github",
  ])
  expect(() => normalizeRegion("europe")).toThrow("Invalid service region")
})

it("appends only plain paths to a base", () => {
  expect(serviceUrl("china", "version/update")).toBe("https://api.cn.example/v1/version/update")
  expect(websiteUrl()).toBe("https://www.example/")
  for (const path of ["/update", "a/../b", "./a", "a b", "a?b", "https://evil.example", "a\\b", "a\n"])
    expect(() => serviceUrl("github", path), path).toThrow("Invalid service path")
  expect(() => websiteUrl("../x")).toThrow("Invalid website path")
})

it("names the files of a plugin", () => {
  expect(pluginAssetPath()).toBe("index.json")
  expect(pluginAssetPath("kanban")).toBe("kanban/latest.json")
  expect(pluginAssetUrl("github", "kanban", "1.0.0", "main.js")).toBe(
    "https://files.example/plugins/kanban/versions/1.0.0/main.js",
  )
  expect(() => pluginAssetPath("kanban", "1.0.0")).toThrow("Missing plugin asset")
  expect(() => pluginAssetPath("Kanban")).toThrow("Invalid plugin ID")
  expect(() => pluginAssetPath("kanban", "1.0", "main.js")).toThrow("Invalid plugin version")
  expect(() => pluginAssetPath("kanban", "1.0.0", "..")).toThrow("Invalid plugin asset")
})

it("knows the second place of plugin files", () => {
  expect(pluginReleaseUrl("china", "kanban")).toBe(
    "https://mirror.example/plugins/plugins/kanban/latest.json",
  )
  expect(pluginReleaseUrl("github", "kanban")).toBe(
    "https://raw.example/folivant/plugins/main/plugins/kanban/latest.json",
  )
  expect(pluginReleaseUrl("github", "kanban", "1.0.0", "main.js")).toBe(
    "https://code.example/folivant/plugins/releases/download/kanban%2Fv1.0.0/main.js",
  )
})

it("moves known installer addresses into the region and leaves all others", () => {
  const file = "Folivant-1.2.3-Setup.exe"
  const inChina = `https://files.cn.example/downloads/v1.2.3/${file}`
  expect(installerUrl("china", "1.2.3", file)).toBe(inChina)
  expect(() => installerUrl("china", "1.2.3", "Other-1.2.3.exe")).toThrow("Invalid installer")

  for (const place of [
    "https://code.example/folivant/app/releases/download/v1.2.3/",
    "https://code.example/someone/notes/releases/download/v1.2.3/",
    "https://mirror.example/app/v1.2.3/",
    "https://old.example/releases/v1.2.3/",
    "https://old.example/github/releases/assets/",
    "https://api.example/v1/resources/downloads/v1.2.3/",
    "https://files.example/downloads/v1.2.3/",
  ])
    expect(rewriteInstallerUrl("china", place + file, "1.2.3")).toBe(inChina)

  for (const address of [
    `https://elsewhere.example/downloads/v1.2.3/${file}`,
    `http://files.example/downloads/v1.2.3/${file}`,
    `https://me:secret@files.example/downloads/v1.2.3/${file}`,
    `https://files.example/downloads/v1.2.4/${file}`,
    "https://files.example/downloads/v1.2.3/%E0%A4%A",
    "no address",
  ])
    expect(rewriteInstallerUrl("china", address, "1.2.3")).toBe(address)
})

it("says plainly that a copy has no online services", () => {
  replaceServiceConfig(shipped)
  expect(() => serviceUrl("github", "version/update")).toThrow(NO_ONLINE_SERVICES)
  expect(() => websiteUrl()).toThrow(NO_ONLINE_SERVICES)
  expect(rewriteInstallerUrl("github", "https://x.example/Folivant-1.exe", "1.0.0")).toBe(
    "https://x.example/Folivant-1.exe",
  )
})
