/**
 * The process in which a plugin's backend runs. It loads the plugin's script with the first request, and turns
 * what the script asks of the host into messages.
 */
import {AsyncLocalStorage} from "node:async_hooks"
import {createRequire} from "node:module"
import {isMainThread, Worker, workerData} from "node:worker_threads"
import {errorMessage} from "../packages/core"
import type {
  BackendHost,
  BackendStart,
  BackendToHost,
  HostOperation,
  HostToBackend,
  Outcome,
  PluginBackend,
} from "../packages/plugin-core/backend"

type Request = Extract<HostToBackend, {type: "request"}>

/** Sends an answer, or the reason why it can't be copied to the host. */
function sendResult(id: number, outcome: Outcome) {
  const message: BackendToHost = {type: "result", id, ...outcome}
  try {
    process.send!(message)
  } catch (error) {
    process.send!({...message, value: undefined, error: errorMessage(error)})
  }
}

/** Asks the host to do something and answers what came of it. */
type Ask = <Answer>(operation: HostOperation, args: unknown[], windowId?: number) => Promise<Answer>

/** What the script may use, for one request to it. */
const hostFor = (
  {windowId, serviceRegion}: Request,
  {storageDir, modelService}: BackendStart,
  ask: Ask,
): BackendHost => ({
  storageDir,
  windowId,
  serviceRegion,
  ...(modelService && {
    modelService: {
      version: 1,
      models: () => ask("model-service", ["models"], windowId),
      start: request => ask("model-service", ["start", request], windowId),
      get: (requestId, accountId) =>
        ask("model-service", ["get", {request_id: requestId, account_id: accountId}], windowId),
    },
  }),
  tools: {
    list: scope => ask("tools-list", [scope], windowId),
    call: request => ask("tools-call", [request], windowId),
    cancel: requestId => ask("tools-cancel", [requestId], windowId),
  },
  secrets: {
    encrypt: text => ask("encrypt", [text]),
    decrypt: text => ask("decrypt", [text]),
  },
  async fetch(url, options) {
    const {status, statusText, headers, body} = await ask<{
      status: number
      statusText: string
      headers: Record<string, string>
      body: Uint8Array<ArrayBuffer>
    }>("fetch", [String(url), await portable(options)])
    return new Response([204, 205, 304].includes(status) ? null : body, {status, statusText, headers})
  },
  documents: {
    list: () => ask("documents", []),
    async withPrepared(folder, windowId, operation, options) {
      const ticket = await ask("prepare", [folder, windowId, options])
      try {
        return await operation()
      } finally {
        await ask("resume", [ticket])
      }
    },
  },
})

function serve(start: BackendStart) {
  /** The call that the running code belongs to, also in its timers and later promises. */
  const call = new AsyncLocalStorage<number>()
  const waiting = new Map<number, {resolve(value: unknown): void; reject(error: Error): void}>()
  let lastOperation = 0
  let script: (() => Partial<PluginBackend>) | undefined

  const ask: Ask = (operation, args, windowId) =>
    new Promise((resolve, reject) => {
      const id = ++lastOperation
      process.send!({type: "host", id, invocation: call.getStore()!, windowId, operation, args})
      waiting.set(id, {resolve: resolve as (value: unknown) => void, reject})
    })

  /** Loads the script, once: what became of it holds for the life of the process. */
  function load(): Partial<PluginBackend> {
    if (!script) {
      try {
        const exported = createRequire(start.entry)(start.entry)
        script = () => exported
      } catch (error) {
        script = () => {
          throw error
        }
      }
    }
    return script()
  }

  async function run(request: Request) {
    try {
      const backend = load()
      if (typeof backend.run !== "function") throw new Error("Plugin backend does not export run")
      const value = await backend.run(request.method, request.payload, hostFor(request, start, ask))
      sendResult(request.id, {value})
    } catch (error) {
      sendResult(request.id, {error: errorMessage(error) || "Plugin backend failed"})
    }
  }

  process.on("message", (message: HostToBackend) => {
    if (message.type === "request") void call.run(message.id, () => run(message))
    else if (message.type === "host-result") {
      const operation = waiting.get(message.id)
      waiting.delete(message.id)
      if (message.error) operation?.reject(new Error(message.error))
      else operation?.resolve(message.value)
    }
  })
}

/** Options of `fetch` as they can be copied: forms, streams and header objects become bytes and plain names. */
async function portable({signal, ...options}: RequestInit = {}) {
  const {body, headers} = options
  if (!body && !headers) return options
  const request = new Request("https://localhost", {...options, method: body ? "POST" : "GET"})
  return {
    ...options,
    headers: Object.fromEntries(request.headers),
    body: body ? new Uint8Array(await request.arrayBuffer()) : undefined,
  }
}

/** Ends the process when the host is gone, even while the plugin's script never lets go of its own thread. */
function watchHost(hostId: number) {
  const look = () => {
    try {
      process.kill(hostId, 0)
      if (process.ppid === hostId) return
    } catch {}
    process.kill(process.pid, "SIGKILL")
  }
  setInterval(look, 1000)
}

if (isMainThread) {
  const start: BackendStart = JSON.parse(process.argv[2]!)
  new Worker(new URL(import.meta.url), {workerData: start.hostId}).unref()
  // At once: an exit would wait for a drive that doesn't answer.
  process.on("disconnect", () => process.kill(process.pid, "SIGKILL"))
  process.on("uncaughtException", error => {
    const message: BackendToHost = {type: "crash", error: errorMessage(error)}
    process.send!(message, () => process.exit(1))
  })
  serve(start)
} else watchHost(workerData)
