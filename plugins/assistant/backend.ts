import {appendFile, mkdir, readdir, readFile, rename, rm, stat, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {whenReleased} from "../../packages/core"
import type {BackendHost} from "../../packages/plugin-core/backend"
import type {ConversationChange} from "./conversation/messages"

/** Each window's last conversation, which is there again after a restart: one line for each change. */
const fileIn = ({storageDir}: BackendHost, window: string) =>
  join(storageDir, `conversation-${window.replace(/\W/g, "")}.jsonl`)

const LONGEST_KEPT = 30 * 24 * 3_600_000

/** Windows that never come back leave their conversations behind. */
async function forgetOld({storageDir}: BackendHost) {
  for (const name of await readdir(storageDir).catch(() => [])) {
    const path = join(storageDir, name)
    if (Date.now() - (await stat(path)).mtimeMs > LONGEST_KEPT) await rm(path)
  }
}

async function load(window: string, host: BackendHost) {
  const file = fileIn(host, window)
  await forgetOld(host).catch(error => console.warn("Old conversations are still there", error))
  // Where windows had one conversation together, the first that asks goes on with it.
  await rename(join(host.storageDir, "conversation.json"), file).catch(() => {})
  const lines = (await readFile(file, "utf8").catch(() => "")).split("\n")
  let conversation: ConversationChange | undefined
  for (const line of lines.filter(Boolean)) {
    try {
      const change: ConversationChange = JSON.parse(line)
      const before = conversation?.messages.slice(0, change.from ?? 0) ?? []
      conversation = {...change, messages: [...before, ...change.messages]}
    } catch {
      // The computer went off while it was written.
    }
  }
  if (!conversation) return null
  const {from: _, ...whole} = conversation
  return whole
}

async function save({window, change}: {window: string; change: ConversationChange}, host: BackendHost) {
  const file = fileIn(host, window)
  await mkdir(host.storageDir, {recursive: true})
  // A line that was broken off by a crash ends here.
  const line = `\n${JSON.stringify(change)}`
  if (change.from) return appendFile(file, line, {mode: 0o600})
  await writeFile(`${file}.tmp`, line, {mode: 0o600})
  await whenReleased(() => rename(`${file}.tmp`, file))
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
