import type {RequestInit, Response} from "undici"
import {proxyByRules, systemRules} from "./system-proxy"

/** How requests leave this computer. */
export type ProxyChoice =
  /** By the environment's variables and the desktop's settings. */
  | {mode: "system"}
  | {mode: "direct"}
  /** Everything through one proxy (http, https, socks4 or socks5), this computer's own addresses as well. */
  | {mode: "custom"; url: string}

export interface NetworkRequest extends Omit<RequestInit, "dispatcher"> {
  /** Default: "system". */
  proxy?: ProxyChoice
}

async function proxyFor(address: URL, choice: ProxyChoice = {mode: "system"}): Promise<string | undefined> {
  if (choice.mode === "custom") return choice.url
  return choice.mode === "system" ? proxyByRules(await systemRules(), address) : undefined
}

/**
 * The kind of way that leads to an address, for logs: "DIRECT", "HTTP", "SOCKS5"… The proxy's own address is
 * not told.
 */
export async function routeKind(address: string, choice?: ProxyChoice): Promise<string> {
  const proxy = await proxyFor(new URL(address), choice)
  return proxy ? new URL(proxy).protocol.slice(0, -1).toUpperCase() : "DIRECT"
}

/**
 * The host's one way to the network: `fetch`, with the user's proxies. It keeps no cookies and no cache, and
 * sets no limit of time: pass `AbortSignal.timeout(…)`.
 */
export async function networkFetch(address: string, request: NetworkRequest = {}): Promise<Response> {
  const {proxy, ...init} = request
  // The library takes a while to load: only who goes online pays for it.
  const [{fetch}, {agentFor}] = await Promise.all([import("undici"), import("./agents")])
  return fetch(address, {...init, dispatcher: agentFor(await proxyFor(new URL(address), proxy))})
}
