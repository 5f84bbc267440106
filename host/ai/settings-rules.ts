/*
 * Turns untyped AI settings, custom headers and model lists into checked values, or throws on
 * input that breaks a rule. The settings all pass through one function, which checks them in a
 * fixed order and so reports the first rule broken. Addresses are parsed and rebuilt instead of
 * being kept as typed. The header and model list functions work apart from the settings and can be
 * called in any order, since nothing is remembered between calls.
 */
import {DEFAULT_MODEL_ADDRESS} from "../../config/ai"
import {isRecord} from "../../packages/core"
import type {AiSettings, ProxyMode} from "../../packages/core/channels/ai"
import {failure} from "./texts"

export const defaultSettings: AiSettings = {
  proxyMode: "system",
  proxyUrl: "",
  baseUrl: DEFAULT_MODEL_ADDRESS,
  model: "",
  systemPrompt: "You are a helpful writing assistant.",
  temperature: 0.7,
  requestTimeoutSeconds: 0,
}

const proxyModes: ProxyMode[] = ["system", "direct", "custom"]
const proxySchemes = ["http:", "https:", "socks4:", "socks5:"]

const hasCredentialsOrQuery = ({username, password, search, hash}: URL) =>
  Boolean(username || password || search || hash)

/**
 * Null and undefined become empty text instead of the words "null" and "undefined"; a number such
 * as 7 becomes "7".
 */
const textOf = (value: unknown) => (value === undefined || value === null ? "" : String(value))

function urlOf(value: unknown, name: "baseUrl" | "proxyUrl") {
  const text = textOf(value).trim()
  // Empty text can't be parsed either, so a missing address fails like a malformed one.
  if (!URL.canParse(text)) throw failure(name)
  return new URL(text)
}

function checkBaseUrl(value: unknown) {
  const url = urlOf(value, "baseUrl")
  if (!["http:", "https:"].includes(url.protocol) || hasCredentialsOrQuery(url)) throw failure("baseUrl")
  // A path of /v1/ ends as /v1, and the slash that URL gives a bare host goes too.
  return url.href.replace(/\/+$/, "")
}

function checkProxyUrl(value: unknown) {
  const url = urlOf(value, "proxyUrl")
  // URL gives http addresses the path "/" where none was typed but leaves it empty for socks, so
  // both mean no path.
  const isPlain = !hasCredentialsOrQuery(url) && (url.pathname === "/" || url.pathname === "")
  // A socks address can parse without a host, so the host needs its own check.
  if (!proxySchemes.includes(url.protocol) || !isPlain || !url.host) throw failure("proxyUrl")
  return `${url.protocol}//${url.host}`
}

/** The settings in the form in which they are stored and used; what breaks a rule fails. */
export function normalizeAiSettings(values: Partial<Record<keyof AiSettings, unknown>>): AiSettings {
  const baseUrl = checkBaseUrl(values.baseUrl)
  const temperature = Number(values.temperature)
  // Written as a negated range because NaN fails each comparison: a missing temperature becomes
  // NaN and is refused, while 0 and 2 pass.
  if (!(temperature >= 0 && temperature <= 2)) throw failure("temperature")
  const requestTimeoutSeconds = Number(values.requestTimeoutSeconds ?? 0)
  // Whole seconds up to one day; a missing value has become 0, and 1.5 or NaN fails.
  if (!Number.isInteger(requestTimeoutSeconds) || requestTimeoutSeconds < 0 || requestTimeoutSeconds > 86_400)
    throw failure("requestTimeout")
  const model = textOf(values.model).trim()
  const systemPrompt = textOf(values.systemPrompt)
  if (model.length > 256 || systemPrompt.length > 16_000) throw failure("settingsTooLong")
  const proxyMode = (values.proxyMode ?? "system") as ProxyMode
  if (!proxyModes.includes(proxyMode)) throw new Error("Invalid AI proxy mode")
  // In the other modes the proxy address is dropped unchecked, so a half-typed one can't block
  // saving.
  const proxyUrl = proxyMode === "custom" ? checkProxyUrl(values.proxyUrl) : ""
  return {proxyMode, proxyUrl, baseUrl, model, systemPrompt, temperature, requestTimeoutSeconds}
}

const headerName = /^[\w!#$%&'*+\-.^`|~]+$/
/**
 * Line breaks are left out, so a value can't start another header line; characters above U+00FF
 * fail too.
 */
const headerValue = /^[\t\x20-\x7E\x80-\xFF]*$/
/** What belongs to the connection, or would carry a login of somebody else. */
const reservedHeaders = new Set([
  "host",
  "content-length",
  "connection",
  "transfer-encoding",
  "proxy-authorization",
  "proxy-connection",
  "content-type",
  "cookie",
  "set-cookie",
])

export function validateCustomHeaders(headers: unknown): Record<string, string> {
  if (!isRecord(headers)) throw failure("headersNoObject")
  const names = Object.keys(headers)
  if (names.length > 30) throw failure("tooManyHeaders")
  const seen = new Set<string>()
  for (const name of names) {
    const key = name.toLowerCase()
    // Header names ignore letter case, so "X-A" and "x-a" are two keys of the object but count as
    // a duplicate here.
    if (!headerName.test(name) || seen.has(key) || reservedHeaders.has(key)) throw failure("headerName")
    seen.add(key)
    const value = headers[name]
    if (typeof value !== "string" || value.length > 8192 || !headerValue.test(value))
      throw failure("headerValue")
  }
  // The single limits would still let through 30 values of 8192 characters, hence a limit for the
  // whole.
  if (JSON.stringify(headers).length > 32_768) throw failure("headersTooLarge")
  return headers as Record<string, string>
}

/** Adds a header in place of one of the same name, whatever its letter case. */
export function setHeader(headers: Record<string, string>, name: string, value: string) {
  const key = name.toLowerCase()
  for (const known of Object.keys(headers)) if (known.toLowerCase() === key) delete headers[known]
  headers[name] = value
}

/** Names separated by line feeds or commas, also Chinese ones, each once. */
export function readModelNames(text: unknown): string[] {
  const names = textOf(text)
    .split(/[\n,，]/)
    .map(name => name.trim())
  // Trimming comes before the set, so "a, b,,a" gives a and b, in the order of first appearance,
  // and the limit counts names without repeats.
  const models = [...new Set(names.filter(Boolean))]
  if (models.length > 200 || models.some(name => name.length > 256)) throw failure("modelList")
  return models
}
