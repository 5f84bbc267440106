import {type ChildProcess, execFileSync, fork} from "node:child_process"
import {mkdtemp, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeAll, beforeEach, expect, it} from "vitest"
import type {BackendToHost, HostOperationMessage, HostToBackend} from "../packages/plugin-core/backend"
import {buildStale, outputFolder} from "../scripts/build.mjs"

const script = `
const later = () => new Promise(resolve => setTimeout(resolve, 20))
exports.run = async (method, payload, host) => {
  if (method === "read") return void require("fs").readFile(payload, () => {})
  if (method === "fetch") {
    const form = new FormData()
    form.append("name", "value")
    const response = await host.fetch(new URL(payload), {method: "POST", body: form, signal: AbortSignal.abort()})
    return [response.status, response.headers.get("x-a"), await response.text()]
  }
  await later()
  await host.documents.withPrepared("/notes", 0, async () => {
    await later()
    if (method === "fail") throw new Error("half done")
  })
}`

let folder: string
let backend: ChildProcess
/** What the backend has asked for so far. */
let operations: HostOperationMessage[]
/** The test in the host's place. */
let answer: (operation: HostOperationMessage) => unknown

beforeAll(() => buildStale(["host"]))
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-backend-"))
  const entry = join(folder, "backend.cjs")
  await writeFile(entry, script)
  const start = {entry, storageDir: folder, modelService: false, hostId: process.pid}
  backend = fork(join(outputFolder, "host/plugin-backend.js"), [JSON.stringify(start)], {
    serialization: "advanced",
  })
  operations = []
  backend.on("message", (message: BackendToHost) => {
    if (message.type !== "host") return
    operations.push(message)
    send({type: "host-result", id: message.id, value: answer(message)})
  })
})
afterEach(async () => {
  backend.kill("SIGKILL")
  await rm(folder, {recursive: true})
})

const send = (message: HostToBackend) => backend.send(message)
const request = (id: number, method: string, payload?: unknown) =>
  new Promise<BackendToHost>(resolve => {
    backend.on("message", (message: BackendToHost) => {
      if (message.type === "result" && message.id === id) resolve(message)
    })
    send({type: "request", id, windowId: id, serviceRegion: "github", method, payload})
  })

it("tells for which request it asks, also later and side by side", async () => {
  answer = ({invocation}) => `ticket ${invocation}`
  const results = await Promise.all([request(7, "work"), request(8, "fail")])
  expect(results).toMatchObject([
    {id: 7, value: undefined},
    {id: 8, error: "half done"},
  ])
  for (const invocation of [7, 8])
    expect(operations.filter(operation => operation.invocation === invocation)).toMatchObject([
      {operation: "prepare", args: ["/notes", 0, undefined]},
      {operation: "resume", args: [`ticket ${invocation}`]},
    ])
})

it("passes on what a script fetches, in a form that can be copied", async () => {
  answer = () => ({status: 204, statusText: "", headers: {"x-a": "b"}, body: new Uint8Array([65])})
  expect(await request(1, "fetch", "https://notes.example/")).toMatchObject({value: [204, "b", ""]})
  const [address, {method, headers, body}] = operations[0]!.args as [string, RequestInit]
  expect([address, method]).toEqual(["https://notes.example/", "POST"])
  expect(headers).toMatchObject({"content-type": expect.stringContaining("multipart/form-data")})
  expect(Buffer.from(body as Uint8Array).toString()).toContain('name="name"\r\n\r\nvalue')
})

it.skipIf(process.platform === "win32")("ends with the host, also while a drive doesn't answer", async () => {
  const drive = join(folder, "drive")
  execFileSync("mkfifo", [drive])
  await request(1, "read", drive)
  const ended = new Promise(resolve => backend.once("exit", resolve))
  backend.disconnect()
  await ended
})
