import {mkdtemp, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it} from "vitest"
import {standInSecrets} from "../../testing/secrets"
import {AiSettingsFile} from "./settings-file"
import {defaultSettings} from "./settings-rules"

let folder: string
let secrets: ReturnType<typeof standInSecrets>
let file: AiSettingsFile
const stored = async () => JSON.parse(await readFile(join(folder, "ai-settings.json"), "utf8"))
const provider = (id: string, change = {}) => ({...defaultSettings, id, name: id, ...change})

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-ai-"))
  secrets = standInSecrets()
  file = new AiSettingsFile(folder, secrets)
})
afterEach(() => rm(folder, {recursive: true}))

it("keeps every provider and its key when several are saved at once, and the named ones when the default is", async () => {
  await Promise.all(["a", "b", "c"].map(id => file.saveProvider(provider(id, {apiKey: ` key of ${id} `}))))
  await file.saveSettings({...defaultSettings, model: "m"})
  expect((await file.providers()).map(({id, hasApiKey}) => [id, hasApiKey])).toEqual([
    ["default", false],
    ["a", true],
    ["b", true],
    ["c", true],
  ])
  expect((await file.providerCredentials("b")).apiKey).toBe("key of b")
  expect(await readFile(join(folder, "ai-settings.json"), "utf8")).not.toContain("key of")

  await file.deleteProvider("b")
  await expect(file.providerCredentials("b")).rejects.toThrow("Unknown AI provider")
})

it("takes the names of models between commas of either script", async () => {
  const {models} = await file.saveProvider(provider("a", {modelsText: "a, b，c\na"}))
  expect(models).toEqual(["a", "b", "c"])
})

it("gives a key and headers to no other address", async () => {
  const headers = {Authorization: "Token x", "X-Team": "y"}
  await file.saveProvider(provider("a", {apiKey: "k", customHeaders: headers, modelsText: "a,b\na"}))
  const cleared = await file.saveProvider(provider("a", {customHeaders: {authorization: ""}}))
  expect(cleared).toMatchObject({hasApiKey: true, hasCustomHeaders: true, models: []})
  expect((await file.providerCredentials("a")).customHeaders).toEqual({"X-Team": "y"})

  const moved = await file.saveProvider(provider("a", {baseUrl: "https://other.example/v1//"}))
  expect(moved).toMatchObject({
    baseUrl: "https://other.example/v1",
    hasApiKey: false,
    hasCustomHeaders: false,
  })
})

it("stores no key without a key store, and everything else", async () => {
  secrets.isLocked = true
  await expect(file.saveProvider(provider("a", {apiKey: "k"}))).rejects.toThrow(
    "System credential encryption is unavailable",
  )
  await file.saveProvider(provider("a", {model: "m"}))
  expect((await stored()).providers.at(-1)).toMatchObject({id: "a", models: ["m"], encryptedKey: ""})
})

it("refuses what breaks a rule and leaves the file alone", async () => {
  await file.saveProvider(provider("a"))
  const before = await stored()
  const wrong: [object, string][] = [
    [{baseUrl: "https://x.example/?key=1"}, "Invalid AI Base URL"],
    [{baseUrl: ""}, "Invalid AI Base URL"],
    [{baseUrl: "ftp://x.example"}, "Invalid AI Base URL"],
    [{temperature: 3}, "Temperature must be between 0 and 2"],
    [{requestTimeoutSeconds: 1.5}, "Request timeout must be an integer"],
    [{proxyMode: "custom", proxyUrl: "socks5://me:pw@x:1"}, "Proxy must be"],
    [{proxyMode: "custom", proxyUrl: "http://x:1/path"}, "Proxy must be"],
    [{customHeaders: {Cookie: "a"}}, "reserved"],
    [{customHeaders: {"X-A": "1", "x-a": "2"}}, "duplicated"],
    [{customHeaders: {"X-A": "1\r\nHost: y"}}, "Invalid custom header value"],
    [{customHeaders: []}, "must be a JSON object"],
    [{id: "a/b"}, "Invalid provider ID"],
  ]
  for (const [change, message] of wrong)
    await expect(file.saveProvider(provider("a", change)), JSON.stringify(change)).rejects.toThrow(message)
  expect(await stored()).toEqual(before)
  const socks = {proxyMode: "custom" as const, proxyUrl: "socks5://x.example:1080/"}
  expect((await file.saveProvider(provider("a", socks))).proxyUrl).toBe("socks5://x.example:1080")

  await writeFile(join(folder, "ai-settings.json"), "{")
  await expect(file.providers()).rejects.toThrow("Could not read AI settings")
})
