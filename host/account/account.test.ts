/*
 * Runs the real session and models against a local HTTP server that plays the account service,
 * with plain variables in place of disk, region and browser. A test sets answers by path, signs in
 * by login followed by comeBack, and then looks at the recorded calls and at what was stored.
 * Everything is set up anew before each test, so token numbers start from 1 again.
 */
import {createServer, request as httpRequest, type Server} from "node:http"
import type {AddressInfo} from "node:net"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {eventually} from "../../testing/eventually"
import {AccountModels} from "./account-models"
import {AccountSession, type AccountSessionRecord} from "./account-session"

interface Call {
  path: string
  /**
   * The whole Authorization header, such as "Bearer access 1".
   */
  token?: string
  body: Record<string, unknown>
}

let server: Server
let calls: Call[]
/** Answers of the service by path: a value, a refusal's status and code, or a function. */
let answers: Record<string, unknown>
/**
 * Stands for the disk: undefined means that no account is stored.
 */
let stored: AccountSessionRecord | undefined
let isDiskFull: boolean
let isOffered: boolean
let opened: URL
let session: AccountSession
let models: AccountModels
const changed = vi.fn()
let issued: number

/**
 * Numbers the tokens by reply: the first has "access 1" and "refresh 1", the next "access 2" and
 * "refresh 2". They last 900 seconds, far beyond the 30 at which the session refreshes ahead of
 * time, so here a refresh comes from a 401.
 */
const reply = (id = "ann") => ({
  subject: {id, name: "Ann"},
  tokens: {access_token: `access ${++issued}`, refresh_token: `refresh ${issued}`, access_expires_in: 900},
})
const paths = () => calls.map(({path}) => path)

beforeEach(async () => {
  calls = []
  issued = 0
  answers = {
    "auth/native/exchange": () => reply(),
    "auth/refresh": () => reply(),
    "auth/session": {active: true, subject_id: "ann"},
    "auth/logout": {},
    "ai/wallet": {balance_points: "12.5", reserved_points: 0, available_points: "12.5"},
  }
  ;[stored, isDiskFull, isOffered] = [undefined, false, true]
  changed.mockReset()
  server = createServer(async (request, response) => {
    let text = ""
    for await (const chunk of request) text += chunk
    const path = request.url!.slice("/v1/".length)
    // Recorded before the answer is made, so that an answer function finds its own request in
    // calls.at(-1).
    calls.push({path, token: request.headers.authorization, body: text ? JSON.parse(text) : {}})
    const answer = answers[path]
    const value = typeof answer === "function" ? await answer() : answer
    // An array is a refusal: [402, "insufficient_points"] gives status 402 and that code. An
    // undefined value gives status 200 with an empty body, which is no JSON.
    if (Array.isArray(value)) response.writeHead(value[0]).end(JSON.stringify({error: value[1]}))
    else response.end(JSON.stringify(value))
  })
  // Port 0 lets the system choose a free one, which is read back for the base address.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1/`
  session = new AccountSession({
    apiBase: () => base,
    websiteUrl: path => `https://web.example/${path}`,
    isOffered: async () => isOffered,
    read: async () => stored,
    async write(record) {
      if (isDiskFull) throw new Error("disk full")
      // A copy, so that later changes to the session's record can't show up as stored.
      stored = record && structuredClone(record)
    },
    open: async url => {
      opened = new URL(url)
    },
    changed,
  })
  models = new AccountModels(session, changed)
})
afterEach(() => {
  session.cancel()
  // Connections that are kept alive would otherwise hold up the closing.
  server.closeAllConnections()
  server.close()
})

const code = "c".repeat(43)
/** The browser comes back; answers the status and the text of its page. */
function comeBack(
  change: {state?: string; code?: string; host?: string; path?: string; signal?: AbortSignal} = {},
) {
  // The login page's address carries the callback address and the state that the session expects
  // back.
  const {searchParams} = opened
  const url = new URL(searchParams.get("redirect_uri")!)
  url.searchParams.set("state", change.state ?? searchParams.get("state")!)
  url.searchParams.set("code", change.code ?? code)
  return new Promise<[number, string]>((resolve, reject) => {
    const headers = change.host ? {host: `${change.host}:${url.port}`} : undefined
    // The options win over the address: a changed path also drops the query, and a changed host
    // alters the header while the connection still goes to the same port.
    httpRequest(
      url,
      {headers, signal: change.signal, ...(change.path && {path: change.path})},
      async response => {
        let text = ""
        for await (const chunk of response) text += chunk
        resolve([response.statusCode!, text])
      },
    )
      .on("error", reject)
      .end()
  })
}
const signIn = async () => {
  await session.login("en")
  expect(await comeBack()).toEqual([200, expect.stringContaining("You are signed in")])
}

it("signs in through the browser, with the one right callback only", async () => {
  const signedIn = vi.fn()
  await session.login("zh-CN", signedIn)
  expect(await session.status("en")).toMatchObject({signedIn: false, pending: true})
  // Wrong callbacks are refused without ending the sign-in: the right one still succeeds below.
  for (const wrong of [{state: "x"}, {code: "short"}, {host: "localhost"}])
    expect((await comeBack(wrong))[0]).toBe(400)
  expect((await comeBack({path: "//"}))[0]).toBe(400)
  expect(await comeBack()).toEqual([200, expect.stringContaining("登录成功")])
  expect(signedIn).toHaveBeenCalledOnce()
  // The exchange is the very first call, so neither the wrong callbacks nor the status before it
  // asked the service anything.
  expect(calls[0]!.body).toMatchObject({code, code_verifier: expect.stringMatching(/^[\w-]{43}$/)})
  // The sign-in is over, and nothing answers at its callback address any more.
  await expect(comeBack()).rejects.toThrow()
  expect(await session.status("en")).toMatchObject({
    signedIn: true,
    pending: false,
    subject: {id: "ann", name: "Ann", email: ""},
    wallet: {availablePoints: "12.5", reservedPoints: "0"},
  })
  // As a number 2.5 is no safe integer and is refused, while the string "12.5" passed above. A bad
  // wallet costs the balance, not the sign-in.
  answers["ai/wallet"] = {balance_points: 2.5, reserved_points: 0, available_points: 0}
  expect(await session.status("en")).toMatchObject({balanceError: expect.any(String), signedIn: true})
})

it("is done with a sign-in whose page was closed too early", async () => {
  await session.login("en")
  const page = new AbortController()
  // Closes the page in the middle of the exchange: the browser's request fails, but the session
  // still gets its tokens.
  answers["auth/native/exchange"] = () => {
    page.abort()
    return reply()
  }
  await expect(comeBack({signal: page.signal})).rejects.toThrow()
  await eventually(async () =>
    expect(await session.status("en")).toMatchObject({signedIn: true, pending: false}),
  )
})

it("lets only the latest sign-in count, and gives back tokens that come too late", async () => {
  await session.login("en")
  const first = opened
  await session.login("en")
  const second = opened
  // Comes back to the first sign-in's address, which the second login has stopped.
  opened = first
  await expect(comeBack()).rejects.toThrow()
  opened = second
  // Replaced once the exchange has reached the service; calling it then lets the held answer go.
  let arrive = () => {}
  const isAsked = new Promise<void>(resolve => {
    answers["auth/native/exchange"] = () => {
      resolve()
      return new Promise(answer => (arrive = () => answer(reply())))
    }
  })
  // Logging out stops the sign-in while its page still waits, so this request may fail.
  const page = comeBack().catch(() => "closed")
  await isAsked
  await session.logout()
  arrive()
  await page
  // The logout had no record and thus no token to revoke. This call comes from the late exchange,
  // whose generation no longer counts.
  await eventually(() => expect(calls.at(-1)).toMatchObject({path: "auth/logout"}))
  expect(stored).toBeUndefined()
  expect(await session.status("en")).toMatchObject({signedIn: false})
})

it("replaces expired tokens once for all who wait, and stays signed in when the disk is full", async () => {
  await signIn()
  // Refuses the first access token alone, so both callers need the refresh and go on with "access
  // 2".
  answers["auth/session"] = () =>
    calls.at(-1)!.token === "Bearer access 1" ? [401] : {active: true, subject_id: "ann"}
  isDiskFull = true
  vi.spyOn(console, "error").mockImplementation(() => {})
  const both = await Promise.all([session.status("en", false), session.status("en", false)])
  expect(both).toMatchObject([{signedIn: true}, {signedIn: true}])
  expect(paths().filter(path => path === "auth/refresh")).toHaveLength(1)
  // The new tokens count in memory although storing them failed, so the disk still holds the void
  // ones.
  expect(stored!.tokens.refresh_token).toBe("refresh 1")
  isDiskFull = false
  // The next request first stores what could not be stored before.
  await session.status("en", false)
  expect(stored!.tokens.refresh_token).toBe("refresh 2")
  vi.restoreAllMocks()

  // With the refresh refused as well, the session drops its record and removes the stored one.
  answers["auth/session"] = answers["auth/refresh"] = [401]
  expect(await session.status("en")).toMatchObject({
    signedIn: false,
    error: expect.stringContaining("expired"),
  })
  expect(stored).toBeUndefined()
})

it("revokes the tokens of a sign-in that can't be stored", async () => {
  isDiskFull = true
  await session.login("en")
  // The tokens are revoked before the failure reaches the page, so the logout call is already
  // recorded here.
  expect((await comeBack())[0]).toBe(400)
  expect(calls.at(-1)).toMatchObject({path: "auth/logout", body: {refresh_token: "refresh 1"}})
})

it("asks for models in the name of the account, with ids that no other plugin can ask for", async () => {
  await expect(models.models()).rejects.toThrow("Please sign in")
  await signIn()
  answers["ai/models"] = {models: []}
  expect(await models.operation("models", undefined, "assistant")).toEqual({models: [], account_id: "ann"})

  const request = {account_id: "ann", request_id: "r", conversation_id: "c", messages: []}
  // Echoes the body it got, which shows the marked id that was really sent.
  answers["ai/chat"] = () => ({...calls.at(-1)!.body, status: "queued"})
  const started = (await models.operation("start", request, "assistant")) as {request_id: string}
  expect(started.request_id).toMatch(/^p_[0-9a-f]{12}_r$/)
  answers[`ai/chat/${started.request_id}`] = {status: "succeeded"}
  // The plain and the marked id both lead to the one path that has an answer.
  for (const request_id of ["r", started.request_id])
    expect(await models.operation("get", {request_id, account_id: "ann"}, "assistant")).toEqual({
      status: "succeeded",
    })
  // Another plugin's mark makes another path out of "r". It has no answer, so the empty body makes
  // the call fail.
  const other = models.operation("get", {request_id: "r", account_id: "ann"}, "other")
  await expect(other).rejects.toThrow()

  answers["ai/chat"] = [400, "invalid_request"]
  expect(await models.operation("start", request, "assistant")).toMatchObject({
    status: "failed",
    billing: {status: "no_charge"},
  })
  // As where a network wants a login first.
  answers["ai/models"] = undefined
  await expect(models.models()).rejects.toThrow("The account service can't be reached")
  answers["ai/chat"] = [402, "insufficient_points"]
  await expect(models.operation("start", request, "assistant")).rejects.toThrow("not enough points")
  // The text alone fills the limit of 512,000 bytes, and the JSON around it goes beyond.
  const long = {...request, messages: ["x".repeat(512_000)]}
  await expect(models.startChat(long)).rejects.toThrow("exceed the limit")
  await expect(models.startChat({...request, more: 1})).rejects.toThrow("Invalid model request")
  // Turned down by comparing ids, before the service is asked.
  await expect(models.startChat({...request, account_id: "bob"})).rejects.toThrow("account has changed")
  // Without the offer the status is all false, although the account is still in memory.
  isOffered = false
  await expect(models.models()).rejects.toThrow("no account models")
  expect(await session.status("en")).toEqual({supported: false, signedIn: false, pending: false})
})
