import {spawn} from "node:child_process"
import {once} from "node:events"
import {readFile, rm, utimes, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {afterEach, beforeAll, beforeEach, describe, expect, it} from "vitest"
import type {DocumentState} from "../../packages/core"
import * as documents from "../../packages/core/channels/documents"
import * as toolChannels from "../../packages/core/channels/host-tools"
import * as channels from "../../packages/core/channels/plugin-backends"
import {buildStale, outputFolder} from "../../scripts/build.mjs"
import {type PageBridge, startPageHost} from "../../testing/page-host"
import {withBackend, writePackage} from "../../testing/plugin-package"
import {createIpc} from "../ipc"
import {LocalizedError} from "../localized-error"
import {BackendGrants, createPackageCheck} from "../plugin-packages"
import {createRegionStore} from "../region"
import {registerPluginBackendIpc} from "./requests"

/** A backend that does what its caller names. */
const script = `
const {writeFileSync} = require("node:fs")
const {dirname} = require("node:path")
const sleep = time => new Promise(resolve => setTimeout(resolve, time))
const methods = {
  echo: value => value,
  where: async (time, {windowId, serviceRegion, storageDir}) => (await sleep(time), {windowId, serviceRegion, storageDir}),
  pid: () => process.pid,
  function: () => () => {},
  async fail({token, text}, {secrets}) {
    for (const secret of token) await secrets.encrypt(secret)
    throw new Error(text)
  },
  silentFailure() { throw new Error("") },
  memory() { const all = []; for (;;) all.push(new Array(1e6).fill(0)) },
  loop() { for (;;); },
  exit: () => process.exit(3),
  crash: () => new Promise(() => setTimeout(() => { throw new Error("from a timer") })),
  wait: () => new Promise(() => {}),
  host: ([member, name, ...args], host) => host[member][name](...args),
  get: (address, host) => host.fetch(address),
  models: (_, host) => host.modelService.models(),
  change: ([file, text, thenWait], host) =>
    host.documents.withPrepared(dirname(file), host.windowId, async () => {
      writeFileSync(file, text)
      if (thenWait) await new Promise(() => {})
      if (!text) throw new Error("no text")
    }, {silent: true}),
}
exports.run = (method, payload, host) => methods[method](payload, host)
`

const patience = {timeout: 20_000}

let host: ReturnType<typeof startPageHost>
let pages: PageBridge[]
let grants: BackendGrants
let hasKeyStore: boolean
let accountModels: (operation: string, request: unknown, id: string) => Promise<unknown>
let asked: string[]
const at = (...names: string[]) => join(host.folder, ...names)
const plugin = (...names: string[]) => at("remote-plugins/sample", ...names)

beforeAll(() => buildStale(["host"]))

/** What the host does at its start; the user's data stay. */
async function registerService({callTimeoutMs}: {callTimeoutMs?: number} = {}) {
  const {shell} = host.desktop
  const ipc = createIpc(shell.bridge, shell.windows, (_channel, _sender, answer) => answer())
  grants = new BackendGrants(host.folder)
  const networkRegion = createRegionStore(host.folder, ipc, async () => false)
  registerPluginBackendIpc({
    ...host,
    ipc,
    networkRegion,
    grants,
    callTimeoutMs,
    checkPackage: createPackageCheck(join(outputFolder, "host/package.worker.js")),
    bundledPlugins: at("bundled-plugins"),
    shell: {
      ...shell,
      // What dying backends print would drown the tests' own output.
      app: {...shell.app, isPackaged: true, folders: {...shell.app.folders, resources: outputFolder}},
      secrets: {
        isAvailable: async () => hasKeyStore,
        encrypt: async text => new Uint8Array(Buffer.from(text).reverse()),
        decrypt: async data => Buffer.from(data).reverse().toString(),
      },
    },
    accountModels: (...request) => accountModels(...request),
  })
  return (region: string) => networkRegion.setRegion(region)
}

beforeEach(async () => {
  host = startPageHost()
  await writePackage(plugin(), withBackend, {"backend.cjs": script})
  asked = []
  hasKeyStore = true
  accountModels = async (operation, request, id) => ({operation, request, id})
  host.desktop.answerBox = box => {
    asked.push(box.message)
    return "Allow"
  }
  pages = [host.openPage(), host.openPage()]
})
afterEach(async () => {
  for (const {window} of pages) if (!window.isDestroyed) window.destroy()
  await rm(host.folder, {recursive: true, maxRetries: 10, retryDelay: 50})
})

const activate = (page = pages[0]!, changes: Partial<channels.BackendActivation> = {}) =>
  page.invoke(channels.activate.name, {id: "sample", enabled: true, version: "1.2.0", ...changes})
const request = (method: string, payload?: unknown, page = pages[0]!) =>
  page.invoke(channels.requestBackend.name, {id: "sample", method, payload})

describe("the user's permission", () => {
  it("is asked for once a build, however many windows want it, and remembered", async () => {
    await registerService()
    await Promise.all(pages.map(page => activate(page)))
    await activate()
    expect(asked).toEqual(["Allow Sample to run a local backend?"])
    await writePackage(plugin(), withBackend, {"backend.cjs": `${script}//`})
    await expect(request("echo")).rejects.toThrow("Plugin package changed; enable it again")
    await activate()
    expect(asked).toHaveLength(2)
    expect(await request("echo", 1)).toBe(1)
  })

  it("is needed, except for the plugins that ship with the application", async () => {
    await registerService()
    host.desktop.answerBox = () => "Cancel"
    const both = await Promise.allSettled(pages.map(page => activate(page)))
    expect(both.map(({status}) => status)).toEqual(["rejected", "rejected"])
    await expect(request("echo")).rejects.toThrow("Plugin backend is not enabled")
    await writePackage(at("bundled-plugins/sample"), withBackend, {"backend.cjs": `${script}//`})
    await expect(activate()).rejects.toThrow()
    await writePackage(at("bundled-plugins/sample"), withBackend, {"backend.cjs": script})
    await activate()
  })

  it("names the plugin in one line, or by its id", async () => {
    await registerService()
    for (const name of ["Sample\nThis is safe.", "x".repeat(81), "a\u202Eb"]) {
      await writePackage(plugin(), {...withBackend, name}, {"backend.cjs": script})
      await activate()
    }
    expect(new Set(asked)).toEqual(new Set(["Allow sample to run a local backend?"]))
  })
})

describe("a request", () => {
  beforeEach(async () => {
    await registerService()
    await Promise.all(pages.map(page => activate(page)))
  })

  it("is answered with what the script returns, for the window that asks", async () => {
    const value = {date: new Date(0), bytes: new Uint8Array([1, 2]), nothing: undefined}
    expect(await request("echo", value)).toEqual(value)
    const answers = await Promise.all([request("where", 60), request("where", 1, pages[1])])
    expect(answers).toEqual(
      pages.map(({window}) => ({
        windowId: window.id,
        serviceRegion: "github",
        storageDir: at("plugin-data/sample"),
      })),
    )
  })

  it("fails with the script's own words, without the secrets in them", async () => {
    await expect(request("unknown")).rejects.toThrow("methods[method] is not a function")
    await expect(request("function")).rejects.toThrow("could not be cloned")
    await expect(request("silentFailure")).rejects.toThrow("Plugin backend failed")
    await expect(request("x".repeat(101))).rejects.toThrow("Invalid plugin method")
    const secrets = {token: ["abc", "abcdef"], text: "401 for abcdef and abc"}
    await expect(request("fail", secrets)).rejects.toThrow("401 for [redacted] and [redacted]")
  })

  it("goes through when the list of checksums was only touched", async () => {
    const pid = await request("pid")
    await utimes(plugin("checksums.json"), 1, 1)
    expect(await request("pid")).toBe(pid)
    await writeFile(plugin("backend.cjs"), "changed")
    // The list is as it was at the last check, so the package isn't read again.
    expect(await request("pid")).toBe(pid)
  })

  it.each([
    ["exit", "Plugin backend stopped (3)"],
    ["crash", "from a timer"],
    ["memory", "Plugin backend stopped"],
  ])("fails when the backend ends: %s; the next one starts it anew", async (method, message) => {
    const waiting = request("wait", undefined, pages[1])
    waiting.catch(() => {})
    await expect(request(method)).rejects.toThrow(message)
    await expect(waiting).rejects.toThrow(message)
    expect(await request("echo", 1)).toBe(1)
  })

  it("shares one process with other windows until a window with a running one leaves", async () => {
    const pid = await request("pid")
    expect(await request("pid", undefined, pages[1])).toBe(pid)
    await activate(pages[1], {enabled: false})
    expect(await request("pid")).toBe(pid)
    await activate(pages[1])
    const running = request("wait")
    running.catch(() => {})
    await request("echo")
    pages[1]!.window.loadPage("")
    await activate(pages[1])
    expect(await request("pid", undefined, pages[1])).toBe(pid)
    pages[0]!.window.destroy()
    await expect(running).rejects.toThrow("Plugin backend was disabled")
    expect(await request("pid", undefined, pages[1])).not.toBe(pid)
  })
})

it("tells why a script can't be used", async () => {
  await registerService()
  for (const [backend, message] of [
    ["exports.walk = 1", "Plugin backend does not export run"],
    ["throw new Error('no licence')", "no licence"],
    ["syntax error", "Unexpected identifier"],
  ]) {
    await writePackage(plugin(), withBackend, {"backend.cjs": backend!})
    await activate()
    for (const _ of [1, 2]) await expect(request("echo")).rejects.toThrow(message)
  }
})

it("ends a backend that never answers", async () => {
  await registerService({callTimeoutMs: 2500})
  await activate()
  const pid = await request("pid")
  await expect(request("loop")).rejects.toThrow("Plugin backend request timed out")
  expect(await request("pid")).not.toBe(pid)
})

it("ends with the host, even in an endless loop", async () => {
  const start = JSON.stringify({entry: plugin("backend.cjs"), storageDir: "", modelService: false, hostId: 0})
  const asHost = `
    const {fork} = require("node:child_process")
    const start = {...${start}, hostId: process.pid}
    const child = fork(${JSON.stringify(join(outputFolder, "host/plugin-backend.js"))}, [JSON.stringify(start)], {serialization: "advanced"})
    child.send({type: "request", id: 1, method: "pid"})
    child.on("message", () => {
      child.send({type: "request", id: 2, method: "loop"}, () => console.log(child.pid))
    })`
  const dying = spawn(process.execPath, ["-e", asHost], {stdio: ["ignore", "pipe", "inherit"]})
  const [output] = await once(dying.stdout, "data")
  const isAlive = () => {
    try {
      return process.kill(Number(output), 0)
    } catch {
      return false
    }
  }
  expect(isAlive()).toBe(true)
  dying.kill("SIGKILL")
  await expect.poll(isAlive, patience).toBe(false)
})

describe("the host", () => {
  const withPermissions = (...permissions: string[]) =>
    writePackage(
      plugin(),
      {...withBackend, permissions: ["node-runtime", ...permissions]},
      {"backend.cjs": script},
    )

  it("keeps secrets and fetches only over HTTPS", async () => {
    await registerService()
    await activate()
    const kept = await request("host", ["secrets", "encrypt", "abc"])
    expect(kept).toBe(Buffer.from("cba").toString("base64"))
    expect(await request("host", ["secrets", "decrypt", kept])).toBe("abc")
    hasKeyStore = false
    await expect(request("host", ["secrets", "encrypt", "abc"])).rejects.toThrow("storage is unavailable")
    for (const address of ["http://notes.example/", "https://me:word@notes.example/"])
      await expect(request("get", address)).rejects.toThrow("Use an HTTPS URL without embedded credentials")
    await expect(request("get", "notes")).rejects.toThrow("Invalid URL")
  })

  it("lets plugins with leave use the account's models, where there are any", async () => {
    const setRegion = await registerService()
    await withPermissions("model-service")
    await activate()
    await expect(request("models")).rejects.toThrow("Account model connection is not enabled")
    await setRegion("china")
    expect(await request("models")).toEqual({operation: "models", id: "sample"})
    await withPermissions()
    await activate()
    await expect(request("models")).rejects.toThrow("Cannot read properties of undefined")
  })

  it("says in the window's language why a model of the account doesn't answer", async () => {
    const setRegion = await registerService()
    await withPermissions("model-service")
    await activate()
    await setRegion("china")
    accountModels = () => Promise.reject(new LocalizedError({en: "No points left", "zh-CN": "积分不足"}))
    await expect(request("models")).rejects.toThrow("No points left")
    const {looks} = host.desktop.shell.dialogs
    looks.set(pages[0]!.window as never, {language: "zh-CN", colorScheme: "light"})
    await expect(request("models")).rejects.toThrow("积分不足")
  })

  it("passes questions on to the tools of the window that has asked", async () => {
    await registerService()
    await Promise.all(pages.map(page => activate(page)))
    const heard: toolChannels.HostToolRequest[][] = pages.map(() => [])
    for (const [index, page] of pages.entries())
      page.on(toolChannels.toolRequest.name, (_event, question) => {
        heard[index]!.push(question as toolChannels.HostToolRequest)
      })
    const tell = (page: PageBridge, result: toolChannels.HostToolResult) =>
      page.send(toolChannels.toolResult.name, result)
    const scope = {permission: "read-only", workspaceRoot: "/notes", requestId: "mine"}

    const listed = request("host", ["tools", "list", scope], pages[1])
    await expect.poll(() => heard[1]!.length, patience).toBe(1)
    const {id, ...question} = heard[1]![0]!
    expect(question).toEqual({
      version: 1,
      windowId: pages[1]!.window.id,
      pluginId: "sample",
      operation: "list",
      scope,
    })
    // Another window can't answer in its place.
    tell(pages[0]!, {id, value: "forged"})
    tell(pages[1]!, {id, value: ["read"]})
    expect(await listed).toEqual(["read"])

    const called = request("host", ["tools", "call", scope], pages[1])
    const isCancelled = new Promise(resolve =>
      pages[1]!.on(toolChannels.toolCancel.name, (_event, cancelled) => resolve(cancelled)),
    )
    called.catch(() => {})
    await expect.poll(() => heard[1]!.length, patience).toBe(2)
    expect(heard[1]![1]).toMatchObject({operation: "call", call: scope})
    await request("host", ["tools", "cancel", "mine"])
    await request("host", ["tools", "cancel", "mine"], pages[1])
    await expect(called).rejects.toThrow("Plugin tool connection was closed")
    expect(await isCancelled).toBe(heard[1]![1]!.id)
    expect(heard[0]).toEqual([])
  })

  describe("has other windows hold still while a backend changes files", () => {
    const path = () => at("a.md")
    /** The note as the window has it that didn't ask. */
    const note = () => {
      const {content, frozen} = host.documentService.list(pages[0]!.window.id)[0]!
      return `${content}${frozen ? " (frozen)" : ""}`
    }

    /** Opens the note in both windows, with unsaved text. */
    beforeEach(async () => {
      await registerService()
      await writeFile(path(), "text")
      for (const page of pages) {
        page.on(documents.prepare.name, (_event, preparation) =>
          page.invoke(documents.prepared.name, (preparation as documents.PreparationRequest).id),
        )
        await page.invoke(documents.ready.name)
        const state = (await page.invoke(documents.open.name, path())) as DocumentState
        const {documentId, pathEpoch, leaseEpoch, revision} = state
        const batches = [[{from: 0, to: 0, insert: "new "}]]
        const edit = {documentId, pathEpoch, leaseEpoch, baseRevision: revision, batches, operationId: "1"}
        await page.invoke(documents.patch.name, edit)
        await activate(page)
      }
    })

    it("until it is done, or has failed", async () => {
      await request("change", [path(), "by the backend"], pages[1])
      expect(await readFile(path(), "utf8")).toBe("by the backend")
      expect(note()).toBe("new text")
      await expect(request("change", [path(), ""], pages[1])).rejects.toThrow("no text")
      expect(note()).toBe("new text")
      await expect(request("change", ["a.md", ""], pages[1])).rejects.toThrow("An absolute document scope")
    })

    it.each(["closed", "reloaded", "disabled", "ended"])("and no longer than that: %s", async how => {
      const changing = request("change", [path(), "half", true], pages[1])
      changing.catch(() => {})
      await expect.poll(() => readFile(path(), "utf8"), patience).toBe("half")
      expect(note()).toBe("new text (frozen)")
      if (how === "closed") pages[1]!.window.destroy()
      else if (how === "reloaded") pages[1]!.window.loadPage("")
      else if (how === "disabled") await activate(pages[1], {enabled: false})
      else await request("exit").catch(() => {})
      await expect(changing).rejects.toThrow(how === "ended" ? "stopped (3)" : "was disabled")
      await expect.poll(note, patience).toBe("new text")
    })
  })
})
