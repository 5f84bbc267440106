import type {ShellWindow} from "../../shell"
import {LocalizedError} from "../localized-error"
import {redactSecrets} from "../redact-secrets"

interface CallOptions {
  id: number
  /** The window that has asked. */
  window: ShellWindow
  timeoutMs: number
  onTimeout(): void
  resolve(value: unknown): void
  reject(error: Error): void
}

/** A window's request that a backend is working on. */
export class BackendCall {
  readonly id: number
  readonly window: ShellWindow
  /** Release the documents that the backend has had prepared, by ticket. */
  readonly holds = new Map<string, () => void>()
  /** Texts that no error may show. */
  readonly secrets = new Set<string>()
  isPending = true
  private readonly timer: NodeJS.Timeout

  constructor(private readonly options: CallOptions) {
    this.id = options.id
    this.window = options.window
    this.timer = setTimeout(options.onTimeout, options.timeoutMs)
  }

  /**
   * Ends the call, once.
   * @param isQuiet settles when the backend can no longer change files: only then do other windows go on
   */
  settle(outcome: {value: unknown} | Error, isQuiet?: Promise<void>) {
    if (!this.isPending) return
    this.isPending = false
    clearTimeout(this.timer)
    const release = () => {
      for (const resume of this.holds.values()) resume()
    }
    if (isQuiet) void isQuiet.then(release)
    else release()
    // The host's own texts hold no secrets.
    if (outcome instanceof LocalizedError) this.options.reject(outcome)
    else if (outcome instanceof Error) this.options.reject(new Error(this.redact(outcome.message)))
    else this.options.resolve(outcome.value)
  }

  redact(text: string): string {
    return redactSecrets(text, this.secrets)
  }
}
