import {mkdtemp, rm} from "node:fs/promises"
import {createServer, type IncomingMessage, type Server, type ServerResponse} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {refusalOf} from "../../dev/services/strict.mjs"
import type {
  AiProviderChange,
  ChatDelta,
  ModelRequest,
  ModelStreamFrame,
} from "../../packages/core/channels/ai"
import {standInSecrets} from "../../testing/secrets"
import {AiRelay, type Asker} from "./relay"
import {AiSettingsFile} from "./settings-file"
import {defaultSettings} from "./settings-rules"

let folder: string
let server: Server
let relay: AiRelay
let settings: AiSettingsFile
/** What the provider does with the next request. */
let respond: (response: ServerResponse, body: Record<string, unknown>, request: IncomingMessage) => unknown
/** Tells that a window is gone. */
const leave = new Map<number, () => void>()
const windowOf = (id: number, language: "en" | "zh-CN" = "en"): Asker => ({
  id,
  language,
  onGone(listener) {
    leave.set(id, listener)
    return () => leave.delete(id)
  },
})
const [first, second] = [windowOf(1), windowOf(2)]

const save = (change: Partial<AiProviderChange> = {}) =>
  settings.saveProvider({
    ...defaultSettings,
    id: "own",
    name: "Own",
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    modelsText: "m,n",
    model: "m",
    ...change,
  })

beforeEach(async () => {
  vi.spyOn(console, "log").mockImplementation(() => {})
  folder = await mkdtemp(join(tmpdir(), "folivant-relay-"))
  server = createServer(async (request, response) => {
    let text = ""
    for await (const chunk of request) text += chunk
    const body = JSON.parse(text)
    const refusal = refusalOf(body)
    if (refusal) response.writeHead(400).end(refusal)
    else await respond(response, body, request)
  })
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  settings = new AiSettingsFile(folder, standInSecrets())
  relay = new AiRelay(settings)
  await save({apiKey: "sk-secret-1", customHeaders: {"X-Team": "team-secret"}})
})
afterEach(async () => {
  vi.restoreAllMocks()
  server.closeAllConnections()
  server.close()
  await rm(folder, {recursive: true})
})

const providerId = "own"
const ask = (id = "r1", stream = true, window = first) => {
  const deltas: ChatDelta[] = []
  const messages = [{role: "user" as const, content: "Hello"}]
  const answer = relay.chat(window, id, messages, {providerId, stream}, delta => deltas.push(delta))
  return {answer, deltas}
}
const relayModel = async (request: Partial<ModelRequest> = {}) => {
  const frames: ModelStreamFrame[] = []
  const whole = {messages: [{role: "user", content: "Hello"}], stream: true, ...request}
  const answer = await relay.modelRequest(first, "r1", whole, {providerId, model: "n"}, frame =>
    frames.push(frame),
  )
  return {answer, frames, text: frames.map(frame => (frame.type === "data" ? frame.text : "")).join("")}
}
const piece = (content: string, more = {}) =>
  `data: ${JSON.stringify({choices: [{delta: {content}, ...more}]})}`
const eventStream = {"content-type": "text/event-stream; charset=utf-8"}

/** Sends a text in pieces of some bytes, each in a packet of its own. */
async function sendInPieces(response: ServerResponse, text: string, size: number) {
  response.writeHead(200, eventStream)
  const bytes = Buffer.from(text)
  for (let at = 0; at < bytes.length; at += size) {
    response.write(bytes.subarray(at, at + size))
    await new Promise(resolve => setImmediate(resolve))
  }
  response.end()
}

it("puts a streamed answer together, however it is cut", async () => {
  const text = `: hello\r\n\r\n${piece("你好")}\r\n\r\n${piece(", wörld")}\n\ndata:\n\n${piece("!", {finish_reason: "stop"})}`
  for (const size of [1, 2, 3, 7, 10_000]) {
    respond = response => sendInPieces(response, text, size)
    const {answer, deltas} = ask()
    expect(await answer, `${size} bytes`).toBe("你好, wörld!")
    expect(deltas.map(({content}) => content)).toEqual(["你好", ", wörld", "!"])
  }
})

it("sends what the provider needs: key, own headers, instructions, tools and attachments", async () => {
  let sent: Record<string, unknown> = {}
  let headers: IncomingMessage["headers"] = {}
  respond = (response, body, request) => {
    ;[sent, headers] = [body, request.headers]
    response.end(JSON.stringify({choices: [{message: {content: "ok", reasoning_content: "why"}}]}))
  }
  const attachments = [
    {name: "a.png", mimeType: "image/png", dataUrl: "data:image/png;base64,AAAA"},
    {name: "b.pdf", mimeType: "application/pdf", dataUrl: "data:application/pdf;base64,AA=="},
  ]
  const deltas: ChatDelta[] = []
  const messages = [{role: "user" as const, content: "Look", attachments}]
  await relay.chat(first, "r1", messages, {providerId, stream: true}, delta => deltas.push(delta))
  expect(deltas).toEqual([{id: "r1", content: "ok", reasoning: "why"}])
  expect(headers).toMatchObject({authorization: "Bearer sk-secret-1", "x-team": "team-secret"})
  expect(sent).toEqual({
    model: "m",
    temperature: 0.7,
    stream: true,
    messages: [
      {role: "system", content: "You are a helpful writing assistant."},
      {
        role: "user",
        content: [
          {type: "text", text: "Look"},
          {type: "image_url", image_url: {url: attachments[0]!.dataUrl}},
          {type: "file", file: {filename: "b.pdf", file_data: attachments[1]!.dataUrl}},
        ],
      },
    ],
  })

  const calls = [{id: "c", type: "function", function: {name: "read", arguments: "{}"}, more: 1}]
  await relayModel({
    stream: false,
    messages: [
      {role: "system", content: "Be brief."},
      {role: "user", content: "Look"},
      {role: "assistant", content: null, tool_calls: calls},
      {role: "tool", content: "text", tool_call_id: "c"},
    ],
    tools: [{type: "function", function: {name: "read", parameters: {}, description: "x".repeat(7000)}}],
  })
  expect(sent).toMatchObject({
    model: "n",
    tool_choice: "auto",
    messages: [
      {content: "You are a helpful writing assistant.\n\nBe brief."},
      {role: "user"},
      {role: "assistant"},
      {role: "tool"},
    ],
  })
  expect((sent.tools as {function: {description: string}}[])[0]!.function.description).toHaveLength(6000)
})

it("relays a model's stream unchanged, and makes one of a whole answer", async () => {
  const events = [piece("a"), 'data: {"choices":[{"finish_reason":"tool_calls"}]}', "data: [DONE]"]
  respond = response => sendInPieces(response, `${events.join("\n\n")}\n\n`, 5)
  const streamed = await relayModel()
  expect(streamed.text).toBe(`${events.join("\n\n")}\n\n`)
  expect(streamed.frames.map(({type}) => type)).toEqual(["start", "data", "data", "data", "end"])
  respond = response => sendInPieces(response, `${events[0]}\n\n`, 5)
  await expect(relayModel()).rejects.toThrow("ended before completion")

  const call = {id: "c", type: "function", function: {name: "read", arguments: "{}"}}
  respond = response =>
    response.end(JSON.stringify({choices: [{message: {content: null, tool_calls: [call]}}]}))
  const {text, answer} = await relayModel()
  expect(JSON.parse(text.slice("data: ".length, text.indexOf("\n\n"))).choices[0]).toMatchObject({
    delta: {tool_calls: [{...call, index: 0}]},
    finish_reason: "tool_calls",
  })
  expect(answer).toEqual({status: 200, headers: {"content-type": "text/event-stream"}, body: ""})
})

it("says what went wrong, without key and header values", async () => {
  const failures: [typeof respond, string][] = [
    [
      response => {
        response.writeHead(401, {"content-type": "application/json"})
        response.end(
          JSON.stringify({error: {code: 401, type: "auth", message: "Bad key sk-secret-1 team-secret"}}),
        )
      },
      "Request: r1\nHTTP 401 · Content-Type: application/json\nCaused by: AI provider returned HTTP 401 Unauthorized\n401 · auth · Bad key [redacted] [redacted]",
    ],
    [
      response => sendInPieces(response, `${piece("half")}\n\n`, 99),
      "AI stream ended before completion. Please retry.",
    ],
    [response => sendInPieces(response, "data: {oops\n\n", 99), "Invalid AI stream response"],
    [
      response => sendInPieces(response, 'data: {"error":{"message":"busy"}}\n\n', 99),
      "AI provider reported a streaming error: busy",
    ],
    [
      response => sendInPieces(response, `data: ${"x".repeat(1_000_001)}`, 1e9),
      "AI stream frame is too large",
    ],
    [response => response.end("{}"), "AI provider returned an unsupported response"],
    [
      response => {
        response.writeHead(302, {location: "https://elsewhere.example/"})
        response.end()
      },
      "redirect",
    ],
    [response => response.destroy(), "Request: r1"],
    [response => response.end("x".repeat(8_388_609)), "Model response too large"],
  ]
  for (const [answer, message] of failures) {
    respond = answer
    const failed = await ask().answer.catch((error: Error) => error.message)
    expect(failed).toContain(message)
    expect(failed).not.toMatch(/sk-secret|team-secret/)
  }
  respond = response => sendInPieces(response, `${piece("half")}\n\n`, 99)
  await expect(ask("r1", true, windowOf(3, "zh-CN")).answer).rejects.toThrow("AI 响应在完成前中断")
})

it("ends a request when its window asks, leaves, or the time is over", async () => {
  const begun = () =>
    new Promise<void>(resolve => {
      respond = response => {
        response.writeHead(200, eventStream).write(`${piece("a")}\n\n`)
        resolve()
      }
    })
  let isBegun = begun()
  const stopped = ask()
  await isBegun
  await expect(ask().answer).rejects.toThrow("AI request already running")
  isBegun = begun()
  const other = ask("r1", true, second)
  await isBegun
  relay.cancel(first, "r1")
  await expect(stopped.answer).rejects.toThrow("AI request cancelled")
  leave.get(2)!()
  await expect(other.answer).rejects.toThrow("AI request cancelled")

  await save({requestTimeoutSeconds: 1})
  void begun()
  await expect(ask().answer).rejects.toThrow("AI request timed out after 1 seconds. Request: r1.")
})

it("refuses what it can't send", async () => {
  const chat = (messages: unknown, options = {}) =>
    relay.chat(first, "r1", messages as never, {providerId, ...options}, () => {})
  const picture = (mimeType: string, dataUrl: string) => [
    {role: "user", content: "", attachments: [{name: "a", mimeType, dataUrl}]},
  ]
  const hello = [{role: "user", content: "Hello"}]
  await expect(chat([])).rejects.toThrow("Invalid or oversized AI conversation")
  await expect(chat(picture("image/svg+xml", "data:image/svg+xml;base64,AA"))).rejects.toThrow("Unsupported")
  await expect(chat(picture("image/png", "data:image/png,AA"))).rejects.toThrow("encoding")
  await expect(chat(hello, {model: "other"})).rejects.toThrow("Unknown AI model")
  await expect(chat(hello, {providerId: "gone"})).rejects.toThrow("AI provider no longer exists")
  await expect(chat(hello, {providerId: undefined})).rejects.toThrow("Please configure an AI model")
  await expect(relayModel({messages: [{role: "user", content: [{type: "text"}]}]})).rejects.toThrow(
    "Unsupported model content part",
  )
})
