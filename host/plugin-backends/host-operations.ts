import {randomUUID} from "node:crypto"
import {realpath} from "node:fs/promises"
import {isAbsolute} from "node:path"
import {codedError, errorMessage, failure} from "../../packages/core"
import type {
  HostOperation,
  HostOperationMessage,
  Outcome,
  PrepareOptions,
} from "../../packages/plugin-core/backend"
import type {Secrets} from "../../shell"
import type {DocumentProtocol, DocumentService} from "../documents"
import {networkFetch, readBody} from "../network"
import type {BackendCall} from "./call"

const FETCH_TIMEOUT_MS = 120_000
const LARGEST_RESPONSE = 256 * 2 ** 20

export interface OperationServices {
  documentService: Pick<DocumentService, "list">
  protocol: Pick<DocumentProtocol, "prepareOtherWriters">
  secrets: Secrets
}

type Operation = (services: OperationServices, call: BackendCall, ...args: never[]) => unknown

/** What a backend may ask while it answers a window's request. */
const operations: Partial<Record<HostOperation, Operation>> = {
  async encrypt({secrets}, {secrets: hidden}, value: unknown) {
    const text = String(value)
    hidden.add(text)
    if (!(await secrets.isAvailable())) throw failure("noCredentialStore")
    return Buffer.from(await secrets.encrypt(text)).toString("base64")
  },

  async decrypt({secrets}, {secrets: hidden}, text: string) {
    const plain = await secrets.decrypt(Buffer.from(text, "base64"))
    hidden.add(plain)
    return plain
  },

  documents: ({documentService}) =>
    documentService
      .list()
      .map(({path, revision, persistedRevision}) => ({path, revision, persistedRevision})),

  async fetch(_services, _call, address: string, options: object | undefined) {
    const {protocol, username, password} = new URL(address)
    if (protocol !== "https:" || username || password)
      throw new Error("Use an HTTPS URL without embedded credentials")
    const response = await networkFetch(address, {
      ...options,
      proxy: undefined,
      redirect: "manual",
      signal: AbortSignal.timeout(FETCH_TIMEOUT_MS),
    })
    const {status, statusText, headers} = response
    const exceeded = () => codedError("NETWORK_FAILED", "Plugin network response exceeds 256 MiB")
    const body = await readBody(response, {limit: LARGEST_RESPONSE, exceeded})
    return {status, statusText, headers: Object.fromEntries(headers), body}
  },

  async prepare({protocol}, call, folder: string, _windowId: unknown, options: PrepareOptions | undefined) {
    if (typeof folder !== "string" || !isAbsolute(folder))
      throw new Error("An absolute document scope is required")
    const {silent = false, paths} = options ?? {}
    const real = await realpath(folder)
    // Nobody would release what is prepared for a call that has ended meanwhile.
    if (!call.isPending) return
    const ticket = randomUUID()
    const released = new Promise<void>(resolve => call.holds.set(ticket, resolve))
    return new Promise((resolve, reject) => {
      const hold = () => {
        resolve(ticket)
        return released
      }
      protocol
        .prepareOtherWriters(real, silent ? -1 : call.window.id, hold, {silent, paths})
        .catch(reject)
        .finally(() => call.holds.delete(ticket))
    })
  },

  resume: (_services, {holds}, ticket: string) => holds.get(ticket)?.(),
}

/** Serves an operation that belongs to a call. Nothing is answered once the call has ended. */
export async function serveOperation(
  services: OperationServices,
  call: BackendCall | undefined,
  {operation, args}: HostOperationMessage,
  answer: (outcome: Outcome) => void,
) {
  if (!call?.isPending) return
  let outcome: Outcome
  try {
    const run = operations[operation]
    if (!run) throw new Error("Unsupported plugin host operation")
    outcome = {value: await run(services, call, ...(args as never[]))}
  } catch (error) {
    outcome = {error: call.redact(errorMessage(error)) || "Plugin host operation failed"}
  }
  if (call.isPending) answer(outcome)
}
