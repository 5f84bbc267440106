import {createHash, randomBytes} from "node:crypto"
import {createServer, type IncomingMessage, type Server} from "node:http"
import type {AddressInfo} from "node:net"
import type {Language} from "../../shell"
import {texts} from "./texts"

const TIME_LIMIT = 300_000
const PATH = "/folivant/callback"

const headers = {
  "Cache-Control": "no-store",
  "Referrer-Policy": "no-referrer",
  "Content-Type": "text/plain; charset=utf-8",
  "Content-Security-Policy": "default-src 'none'; frame-ancestors 'none'",
}

const randomWord = () => randomBytes(32).toString("base64url")

/** What the service gets for the code that the browser brought. */
export interface Exchange {
  code: string
  redirect_uri: string
  code_verifier: string
}

interface SignInOptions {
  language: Language
  /** Whether nothing has taken the sign-in's place. */
  isCurrent(): boolean
  /** Rejects when the account could not be signed in. */
  exchange(exchange: Exchange): Promise<void>
  /** An answer came, whatever it was, or nobody answered in time. */
  onEnd(reason: "answered" | "late"): void
}

/** Waits on this computer for the browser to come back from the page where the user signs in. */
export class BrowserSignIn {
  private readonly state = randomWord()
  private readonly verifier = randomWord()
  private readonly server: Server
  private timer?: NodeJS.Timeout
  private isAnswered = false

  constructor(private readonly options: SignInOptions) {
    this.server = createServer(async (request, response) => {
      const say = texts[this.options.language]
      const code = this.codeOf(request)
      if (!code) return response.writeHead(400, headers).end(say.invalidCallback)
      this.isAnswered = true
      // The user may close the page before its answer is there.
      const isClosed = new Promise(resolve => response.once("close", resolve))
      try {
        await this.options.exchange({code, redirect_uri: this.callback, code_verifier: this.verifier})
        response.writeHead(200, headers).end(say.signedIn)
      } catch {
        response.writeHead(400, headers).end(say.notSignedIn)
      }
      // The page is on its way before its connection ends.
      await isClosed
      this.options.onEnd("answered")
    })
  }

  private get host() {
    return `127.0.0.1:${(this.server.address() as AddressInfo | null)?.port}`
  }

  private get callback() {
    return `http://${this.host}${PATH}`
  }

  /** The code that a right callback carries: the first one to this address, with this sign-in's word. */
  private codeOf({method, headers, url = ""}: IncomingMessage): string | undefined {
    if (method !== "GET" || headers.host !== this.host || this.isAnswered || !this.options.isCurrent()) return
    if (!URL.canParse(url, this.callback)) return
    const {pathname, searchParams} = new URL(url, this.callback)
    const code = searchParams.get("code") ?? ""
    const isRight = pathname === PATH && searchParams.get("state") === this.state && /^[\w-]{43}$/.test(code)
    return isRight ? code : undefined
  }

  /** Answers what the page needs to send the browser back. */
  async start() {
    await new Promise<void>((resolve, reject) => {
      this.server.once("error", reject)
      this.server.listen(0, "127.0.0.1", resolve)
    })
    this.timer = setTimeout(() => this.options.onEnd("late"), TIME_LIMIT)
    this.timer.unref()
    return {
      redirect_uri: this.callback,
      state: this.state,
      code_challenge: createHash("sha256").update(this.verifier).digest("base64url"),
    }
  }

  stop() {
    clearTimeout(this.timer)
    this.server.close()
    this.server.closeAllConnections()
  }
}
