// Plays the maker's account, models, updates and statistics, with everything in memory.
import {createHash, randomBytes, randomUUID} from "node:crypto"
import {refusalOf} from "./strict.mjs"

/**
 * Makes 43 random characters from 32 bytes, none of which needs escaping in a URL. Codes and
 * tokens are made this way.
 */
const word = () => randomBytes(32).toString("base64url")
const sha = (algorithm, data) => createHash(algorithm).update(data).digest("hex")

/** The next version. Its installer only tells that it was started. */
const installer = Buffer.from('#!/bin/sh\necho "Folivant 1.1.0 started" > "$HOME/folivant-updated"\n')
const installerName = "Folivant-Linux-1.1.0-x64.AppImage"

/** What an account may choose from. Prices are points for a thousand tokens. */
const models = [
  {
    provider_code: "stand-in",
    model_code: "echo",
    name: "Echo",
    max_output_tokens: 4096,
    price_revision: 1,
    prices: {input: 1, output: 2},
    reasoning_efforts: [],
  },
  {
    provider_code: "stand-in",
    model_code: "echo-thinking",
    name: "Echo, thinking",
    max_output_tokens: 8192,
    price_revision: 1,
    prices: {input: 2, output: 8},
    reasoning_efforts: ["low", "high"],
  },
]

/**
 * Signing in is a plain link back to the caller's own address, with the new code and the `state`
 * that the caller sent, by which it can recognise its request.
 */
const signInPage = (callback, code, state) => `<!doctype html><meta charset="utf-8"><title>Sign in</title>
<style>body{font:16px system-ui;display:grid;place-content:center;min-height:90vh;text-align:center}</style>
<h1>Folivant</h1><p><a href="${callback}?${new URLSearchParams({code, state})}">Sign in as Ann</a></p>`

/**
 * Answers a request to one of the services, or nothing when it is for none of them.
 * @param address where the services are reached
 */
export function createOnlineServices(address) {
  // All of this state belongs to one call of `createOnlineServices`, so a second call starts with
  // no tokens or chats and with 100 points again.
  const codes = new Map()
  const accessTokens = new Set()
  const refreshTokens = new Set()
  const chats = new Map()
  const reports = []
  let points = 100

  // Remembers both tokens, because later requests are checked against these sets. A refresh
  // deletes the token it was given before it comes here, so each refresh token buys one new pair.
  function tokenReply() {
    const tokens = {access_token: word(), refresh_token: word(), access_expires_in: 900}
    accessTokens.add(tokens.access_token)
    refreshTokens.add(tokens.refresh_token)
    return {subject: {id: "ann", name: "Ann", email: "ann@example.org"}, tokens}
  }

  /** The last thing that was said, word by word, as an answer that takes a second. */
  function startChat({request_id, messages, model_code}) {
    // Takes the newest message of the user. Its content may be a text or a list of parts, whose
    // texts are joined with spaces; without any such message the answer repeats nothing.
    const last = messages.findLast(({role}) => role === "user")?.content ?? ""
    const text = typeof last === "string" ? last : last.map(part => part.text ?? "").join(" ")
    chats.set(request_id, {
      request_id,
      status: "running",
      message: {role: "assistant", content: `You said: ${text}`},
      ...(model_code === "echo-thinking" && {reasoning: "I repeat what I was told."}),
      readyAt: Date.now() + 1000,
    })
    return {request_id, status: "running"}
  }

  function readChat(id) {
    const chat = chats.get(id)
    if (!chat) return [404, {error: "chat_not_found"}]
    // No timer runs: a chat succeeds when it is first read after `readyAt`. The changed status
    // keeps this block from running again, so 2.5 points are taken once, from 100 to 97.5, however
    // often the chat is read.
    if (chat.status === "running" && Date.now() >= chat.readyAt) {
      chat.status = "succeeded"
      chat.billing = {status: "charged", points: "2.5"}
      points -= 2.5
    }
    // Takes out `readyAt`, which is only for use in here, and holds the message back while the
    // chat is running. The reasoning, if there is any, shows from the start.
    const {readyAt: _, message, ...result} = chat
    return [200, chat.status === "running" ? result : {...result, message}]
  }

  // Handlers by method and path that need no access token; those in `signedIn` do. Each gives a
  // status and its content, which `handle` sends.
  const open = {
    "GET /desktop/login"({query}) {
      const [code, callback] = [word(), query.get("redirect_uri")]
      // Keeps what the exchange has to repeat or prove: the same redirect address and the verifier
      // behind this challenge.
      codes.set(code, {callback, challenge: query.get("code_challenge")})
      return [200, signInPage(callback, code, query.get("state"))]
    },
    "POST /v1/auth/native/exchange"({body}) {
      const known = codes.get(body.code)
      // Deleted before the check, so a code can be tried only once, even if the exchange fails.
      codes.delete(body.code)
      // The challenge sent at sign-in must be the base64url SHA-256 of the verifier sent now,
      // which ties the exchange to the program that began it.
      const challenge = createHash("sha256").update(body.code_verifier).digest("base64url")
      const isRight = known?.callback === body.redirect_uri && known.challenge === challenge
      return isRight ? [200, tokenReply()] : [400, {error: "invalid_request"}]
    },
    "POST /v1/auth/refresh": ({body}) =>
      refreshTokens.delete(body.refresh_token) ? [200, tokenReply()] : [401, {error: "expired"}],
    "POST /v1/auth/logout"({body}) {
      refreshTokens.delete(body.refresh_token)
      return [200, {}]
    },
    "POST /v1/version/update": ({body}) => [
      200,
      {
        code: 0,
        data: {
          version: "1.1.0",
          enabled: body.version !== "1.1.0",
          file: `${address}downloads/v1.1.0/${installerName}`,
          size: installer.length,
          sha512: sha("sha512", installer),
          update_info: {
            markdown: "## What is new\n\n- The stand-in offers this version.\n- It brings nothing.",
          },
        },
      },
    ],
    [`GET /downloads/v1.1.0/${installerName}`]: () => [200, installer],
    "POST /v1/telemetry/events"({body}) {
      // This is the array that the caller holds as `reports`, so it sees each new entry at once.
      reports.push(body)
      return [200, {accepted: true}]
    },
    "GET /v1/network-source": () => [200, {source: "github"}],
  }

  const signedIn = {
    "GET /v1/auth/session": () => [200, {active: true, subject_id: "ann"}],
    "GET /v1/ai/wallet": () => [
      200,
      {balance_points: String(points), reserved_points: "0", available_points: String(points)},
    ],
    "GET /v1/ai/models": () => [200, {models}],
    "POST /v1/ai/chat": ({body}) =>
      refusalOf({messages: body.messages}) ? [400, {error: "invalid_request"}] : [200, startChat(body)],
  }

  async function answer(request) {
    const {pathname, searchParams: query} = new URL(request.url, address)
    const place = `${request.method} ${pathname}`
    // The path of a chat ends in its id, so it can't be a fixed key in the tables and is known by
    // its beginning.
    const isChat = place.startsWith("GET /v1/ai/chat/")
    // Decided before the body is read, so that a request for none of these services still has its
    // whole stream for another handler.
    if (!isChat && !Object.hasOwn(open, place) && !Object.hasOwn(signedIn, place)) return undefined
    let text = ""
    for await (const chunk of request) text += chunk
    const asked = {query, body: text ? JSON.parse(text) : {}}
    // Has to come before the check of the token, as signing in and refreshing happen without a
    // valid one.
    if (Object.hasOwn(open, place)) return open[place](asked)
    const token = request.headers.authorization?.replace("Bearer ", "")
    if (!accessTokens.has(token)) return [401, {error: "expired"}]
    return isChat ? readChat(decodeURIComponent(pathname.split("/").at(-1))) : signedIn[place](asked)
  }

  return {
    reports,
    /** Answers whether the request was for one of these services. */
    async handle(request, response) {
      const reply = await answer(request)
      // Nothing has been written to the response at this point, so the caller is free to answer
      // it.
      if (!reply) return false
      const [status, content] = reply
      // Objects are sent as JSON, while pages and the installer's bytes go out unchanged.
      const isData = typeof content !== "string" && !Buffer.isBuffer(content)
      response.writeHead(status, {
        "content-type": isData ? "application/json" : "text/html; charset=utf-8",
        "x-request-id": randomUUID(),
      })
      response.end(isData ? JSON.stringify(content) : content)
      return true
    },
  }
}
