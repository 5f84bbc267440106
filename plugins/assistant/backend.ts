import {mkdir, readFile, writeFile} from "node:fs/promises"
import {join} from "node:path"
import type {BackendHost} from "../../packages/plugin-core/backend"

/** The last conversation, which is there again after a restart. */
const fileIn = (host: BackendHost) => join(host.storageDir, "conversation.json")

async function load(_: unknown, host: BackendHost) {
  try {
    return JSON.parse(await readFile(fileIn(host), "utf8"))
  } catch {
    return null // there is none yet, or it is damaged
  }
}

async function save(conversation: unknown, host: BackendHost) {
  await mkdir(host.storageDir, {recursive: true})
  await writeFile(fileIn(host), JSON.stringify(conversation), {mode: 0o600})
}

interface ChatQuery {
  requestId: string
  accountId: string
}

/** The window runs the conversation; it comes here only for what it can't ask the host itself. */
const methods: Record<string, (payload: never, host: BackendHost) => unknown> = {
  load,
  save,
  tools: (scope: unknown, host) => host.tools.list(scope),
  callTool: (request: unknown, host) => host.tools.call(request),
  cancelTool: (requestId: string, host) => host.tools.cancel(requestId),
  accountModels: (_: unknown, host) => host.modelService?.models(),
  startAccountChat: (request: unknown, host) => host.modelService?.start(request),
  readAccountChat: ({requestId, accountId}: ChatQuery, host) => host.modelService?.get(requestId, accountId),
}

export function run(method: string, payload: unknown, host: BackendHost) {
  if (!Object.hasOwn(methods, method)) throw new Error(`Unknown method: ${method}`)
  return methods[method]!(payload as never, host)
}
