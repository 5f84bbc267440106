import {createTurns, errorMessage} from "../../packages/core"
import type {AccountStatus, AccountWallet} from "../../packages/core/channels/account"
import type {Language} from "../../shell"
import {answerIn} from "../localized-error"
import {accountRequest, isRefusal} from "./account-service"
import {BrowserSignIn, type Exchange} from "./sign-in"
import {failure, texts} from "./texts"

interface Tokens {
  access_token: string
  refresh_token: string
  /** Seconds. */
  access_expires_in: number
}

/** The signed-in account, in memory and in storage. */
export interface AccountSessionRecord {
  subject: {id: string; name: string; email: string}
  tokens: Tokens
  /** When the access token expires, in milliseconds since the epoch. */
  expiresAt: number
}

interface AccountSessionOptions {
  apiBase(): string
  websiteUrl(path: string): string
  /** Whether the present region offers accounts. */
  isOffered(): Promise<boolean>
  /** Nothing when no account is stored. */
  read(): Promise<AccountSessionRecord | undefined>
  /** Without a record the stored one is removed. */
  write(record?: AccountSessionRecord): Promise<void>
  /** Opens an address in the user's browser. */
  open(url: string): Promise<void>
  /** The account's status may have changed. */
  changed(): void
}

interface TokenReply {
  subject?: Partial<AccountSessionRecord["subject"]>
  tokens?: Partial<Tokens>
}

const isAmount = (value: unknown) =>
  (Number.isSafeInteger(value) && (value as number) >= 0) ||
  (typeof value === "string" && /^\d+(?:\.\d+)?$/.test(value))

function readWallet(reply: Record<string, unknown>): AccountWallet {
  const {balance_points, reserved_points, available_points} = reply
  if (![balance_points, reserved_points, available_points].every(isAmount)) throw failure("noPoints")
  return {
    balancePoints: String(balance_points),
    reservedPoints: String(reserved_points),
    availablePoints: String(available_points),
  }
}

/**
 * The one signed-in account of the application, in the region that offers accounts.
 *
 * Signing in and out raise the generation. Whatever began under an older one counts no more when it ends: its tokens
 * are given back, and nothing of it is stored.
 */
export class AccountSession {
  private generation = 0
  private record?: AccountSessionRecord
  /** The service has replaced the stored tokens, but the new ones could not be stored yet. */
  private isStorageOutdated = false
  private reading?: Promise<void>
  private isRead = false
  private refreshing?: Promise<void>
  private signIn?: BrowserSignIn
  private readonly inTurn = createTurns()

  constructor(private readonly options: AccountSessionOptions) {}

  private request(path: string, options?: Parameters<typeof accountRequest>[2]) {
    return accountRequest(this.options.apiBase(), path, options)
  }

  private isOffered() {
    return this.options.isOffered()
  }

  // ------------------------------------------------------------------------------ storage

  /** Reads the stored account once; after a failure the next caller tries again. */
  private load(): Promise<void> {
    if (this.isRead) return Promise.resolve()
    this.reading ??= this.options
      .read()
      .then(record => {
        this.record = record
        this.isRead = true
      })
      .finally(() => (this.reading = undefined))
    return this.reading
  }

  private async loadOrForget() {
    await this.load().catch(() => {})
    this.isRead = true
  }

  /** Writes follow one another, and only what still counts is written. */
  private store(generation: number, record?: AccountSessionRecord): Promise<void> {
    return this.inTurn(() => (generation === this.generation ? this.options.write(record) : undefined))
  }

  private async storeAgain() {
    if (!this.isStorageOutdated || !this.record) return
    this.isStorageOutdated = false
    await this.store(this.generation, this.record).catch(error => {
      this.isStorageOutdated = true
      console.error("The account's sign-in can't be stored", error)
    })
  }

  // ------------------------------------------------------------------------------ tokens

  private async revoke(refreshToken: string | undefined) {
    if (refreshToken) await this.request("auth/logout", {body: {refresh_token: refreshToken}}).catch(() => {})
  }

  private readReply({subject, tokens}: TokenReply): AccountSessionRecord {
    if (!subject?.id || !tokens?.access_token || !tokens.refresh_token) throw failure("incomplete")
    return {
      subject: {id: subject.id, name: subject.name ?? "", email: subject.email ?? ""},
      tokens: tokens as Tokens,
      expiresAt: Date.now() + Number(tokens.access_expires_in) * 1000,
    }
  }

  /** Takes over the account of a finished sign-in. Answers whether it still counted. */
  private async accept(reply: TokenReply, generation: number): Promise<boolean> {
    const token = reply.tokens?.refresh_token
    if (generation === this.generation) {
      const record = this.readReply(reply)
      try {
        await this.store(generation, record)
      } catch (error) {
        await this.revoke(token)
        throw error
      }
      if (generation === this.generation) {
        this.record = record
        this.isStorageOutdated = false
        return true
      }
    }
    await this.revoke(token)
    return false
  }

  private async refreshNow(generation: number) {
    const token = this.record?.tokens.refresh_token
    try {
      const reply: TokenReply = await this.request("auth/refresh", {body: {refresh_token: token}})
      if (generation !== this.generation) return await this.revoke(reply.tokens?.refresh_token)
      // The old tokens are void already: the new ones count even where they can't be stored.
      this.record = this.readReply(reply)
      this.isStorageOutdated = true
      await this.storeAgain()
    } catch (error) {
      if (isRefusal(error, 401, 403) && generation === this.generation) {
        this.record = undefined
        await this.store(generation).catch(() => {})
      }
      throw error
    }
  }

  private refresh(generation: number): Promise<void> {
    this.refreshing ??= this.refreshNow(generation).finally(() => (this.refreshing = undefined))
    return this.refreshing
  }

  private tokenOf(generation: number, complaint: "changed" | "expired"): string {
    if (generation !== this.generation || !this.record) throw failure(complaint)
    return this.record.tokens.access_token
  }

  /** Asks the service in the name of the account; tokens that have expired are replaced. */
  private async authorized(path: string, generation: number, body?: unknown) {
    if (this.record && this.record.expiresAt < Date.now() + 30_000) await this.refresh(generation)
    else await this.storeAgain()
    try {
      return await this.request(path, {token: this.tokenOf(generation, "changed"), body})
    } catch (error) {
      if (!isRefusal(error, 401)) throw error
      await this.refresh(generation)
      return this.request(path, {token: this.tokenOf(generation, "expired"), body})
    }
  }

  // ------------------------------------------------------------------------------ status

  async status(language: Language, includeWallet = true): Promise<AccountStatus> {
    const signedOut = (error?: string): AccountStatus => ({
      supported: true,
      signedIn: false,
      pending: Boolean(this.signIn),
      ...(error && {error}),
    })
    if (!(await this.isOffered())) return {supported: false, signedIn: false, pending: false}
    try {
      await this.load()
    } catch {
      return signedOut(texts[language].unreadable)
    }
    const {record, generation} = this
    if (!record) return signedOut()
    const {subject} = record
    try {
      const {active, subject_id} = await this.authorized("auth/session", generation)
      if (active !== true || subject_id !== subject.id) throw failure("notVerified")
    } catch (error) {
      if (this.record) throw error
      return signedOut(await answerIn(language, () => Promise.reject(error)).catch(errorMessage))
    }
    const wallet = includeWallet && (await this.walletOf(generation, language))
    const isOffered = await this.isOffered()
    if (generation !== this.generation || !this.record || !isOffered)
      return {...signedOut(), supported: isOffered}
    return {supported: true, signedIn: true, pending: Boolean(this.signIn), subject, ...wallet}
  }

  private async walletOf(generation: number, language: Language) {
    try {
      return {wallet: readWallet(await this.authorized("ai/wallet", generation))}
    } catch {
      return {balanceError: texts[language].noPoints}
    }
  }

  // ------------------------------------------------------------------------------ signing in and out

  private stopSignIn() {
    this.signIn?.stop()
    this.signIn = undefined
  }

  /** Resolves once the browser was opened; the user goes on there. */
  async login(language: Language, onSignedIn: () => void = () => {}) {
    if (!(await this.isOffered())) throw failure("notHere")
    await this.loadOrForget()
    this.stopSignIn()
    const generation = ++this.generation
    const end = (reason: "answered" | "late") => {
      if (this.signIn === signIn) {
        if (reason === "late") this.generation++
        this.stopSignIn()
      } else signIn.stop()
      this.options.changed()
    }
    const signIn = new BrowserSignIn({
      language,
      isCurrent: () => generation === this.generation,
      exchange: async exchange => {
        await this.exchange(exchange, generation)
        onSignedIn()
      },
      onEnd: end,
    })
    const query = await signIn.start()
    if (generation !== this.generation) return signIn.stop()
    this.signIn = signIn
    try {
      const page = new URL(this.options.websiteUrl("desktop/login"))
      page.search = new URLSearchParams({source: "china", ...query}).toString()
      await this.options.open(page.href)
    } catch {
      if (this.signIn === signIn) this.stopSignIn()
      throw failure("noBrowser")
    }
    this.options.changed()
  }

  private async exchange(exchange: Exchange, generation: number) {
    if (!(await this.isOffered())) throw failure("notHere")
    const reply: TokenReply = await this.request("auth/native/exchange", {body: exchange})
    if (!(await this.isOffered())) this.generation++
    if (!(await this.accept(reply, generation))) throw failure("changed")
  }

  async logout() {
    const generation = ++this.generation
    this.stopSignIn()
    await this.loadOrForget()
    await this.refreshing?.catch(() => {})
    const token = this.record?.tokens.refresh_token
    this.record = undefined
    this.isStorageOutdated = false
    try {
      await this.store(generation)
    } finally {
      this.options.changed()
      await this.revoke(token)
    }
  }

  /** Ends a sign-in that waits for the browser. */
  cancel() {
    if (this.signIn) {
      this.generation++
      this.stopSignIn()
    }
    this.options.changed()
  }

  // ------------------------------------------------------------------------------ models

  /** Asks for a model in the name of the account, which must stay the same meanwhile. */
  async call(path: string, {body, accountId}: {body?: unknown; accountId?: string} = {}) {
    if (!(await this.isOffered())) throw failure("noModelsHere")
    await this.load()
    const {record, generation} = this
    if (!record) throw failure("signInFirst")
    const {id} = record.subject
    if (accountId !== undefined && accountId !== id) throw failure("otherAccount")
    const reply = await this.authorized(path, generation, body)
    const isSame =
      generation === this.generation && this.record?.subject.id === id && (await this.isOffered())
    if (!isSame) throw failure("accountOrRouteChanged")
    return {reply, accountId: id}
  }
}
