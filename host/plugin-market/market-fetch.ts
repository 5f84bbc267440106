import {performance} from "node:perf_hooks"
import type {Response} from "undici"
import {codedError, errorCode} from "../../packages/core"
import {logEvent} from "../logging"
import {networkFetch, routeKind} from "../network"

/** What a transfer is for, in logs and error texts. */
type FetchStage =
  | "catalog-list"
  | "catalog-index"
  | "catalog-manifest"
  | "catalog-icon"
  | "catalog-theme-preview"
  | "version-index"
  | "archive-download"

interface FetchContext {
  pluginId: string
  stage: FetchStage
  /** In milliseconds. */
  timeout: number
}

/** Codes of our own say the same as the message beside them. */
const isOurs = (code: unknown) => typeof code === "string" && /^(?:PACKAGE|NETWORK|NOT)_/.test(code)

/** The code by which windows tell a failed transfer from a wrong package. */
export function transferErrorCode(error: unknown) {
  const code = errorCode(error)
  return isOurs(code) ? code : "NETWORK_FAILED"
}

/** The error and what has caused it, as one line. */
export function describeNetworkError(error: unknown): string {
  const levels: string[] = []
  let current = error
  for (let depth = 0; depth < 4 && current; depth++) {
    const {name, code, message, cause} = current as {[key: string]: unknown}
    const parts = [name, isOurs(code) ? "" : code, message].filter(part => part !== undefined && part !== "")
    if (parts.length) levels.push(parts.join(": "))
    current = cause
  }
  return levels.join(" → ") || String(error)
}

/** Fetches a file of the market. A failure says at which stage and at which host; the log tells the same. */
export async function fetchLogged(
  address: string,
  {pluginId, stage, timeout}: FetchContext,
): Promise<Response> {
  const {host} = new URL(address)
  const start = performance.now()
  const route = await routeKind(address).catch(() => "unknown")
  const log = (level: "info" | "error", event: string, details: Record<string, string | number>) =>
    logEvent(level, `plugin.network.${event}`, {
      ...details,
      component: pluginId,
      stage,
      durationMs: Math.round(performance.now() - start),
    })
  log("info", "start", {message: `${host}, ${route}`})
  try {
    const response = await networkFetch(address, {cache: "no-store", signal: AbortSignal.timeout(timeout)})
    log("info", "response", {message: new URL(response.url).host, status: response.status})
    if (response.ok) return response
    await response.body?.cancel()
    throw new Error(`HTTP ${response.status} (${host})`)
  } catch (error) {
    const reason = describeNetworkError(error)
    log("error", "failed", {message: `${host}, ${route}`, reason})
    throw codedError("NETWORK_FAILED", `${stage} (${host}): ${reason}`)
  }
}

const TEXT_TIMEOUT_MS = 30_000
const TEXT_LIFETIME_MS = 60_000

/** Fetches the market's small files, and remembers each for a minute. */
export class MarketTexts {
  private readonly known = new Map<string, {text: string; until: number}>()
  private readonly running = new Map<string, Promise<string>>()

  fetch(address: string, pluginId: string, stage: FetchStage): Promise<string> {
    const known = this.known.get(address)
    if (known && known.until > Date.now()) return Promise.resolve(known.text)
    const running =
      this.running.get(address) ??
      this.read(address, {pluginId, stage, timeout: TEXT_TIMEOUT_MS}).finally(() =>
        this.running.delete(address),
      )
    this.running.set(address, running)
    return running
  }

  /** Anything but JSON comes from elsewhere, such as a network that wants a login first: it isn't remembered. */
  async fetchJson(address: string, pluginId: string, stage: FetchStage): Promise<unknown> {
    const text = await this.fetch(address, pluginId, stage)
    try {
      return JSON.parse(text)
    } catch (error) {
      this.known.delete(address)
      throw codedError("NETWORK_FAILED", `${stage}: ${describeNetworkError(error)}`)
    }
  }

  private async read(address: string, context: FetchContext) {
    const response = await fetchLogged(address, context)
    const text = await response.text().catch(error => {
      throw codedError("NETWORK_FAILED", `${context.stage}: ${describeNetworkError(error)}`)
    })
    this.known.set(address, {text, until: Date.now() + TEXT_LIFETIME_MS})
    return text
  }
}
