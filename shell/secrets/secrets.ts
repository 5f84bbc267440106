import {createCipheriv, createDecipheriv, randomBytes} from "node:crypto"
import type {Secrets} from "../types"

const algorithm = "aes-256-gcm"
/** The first byte of what `encrypt` answers, should the form ever change. */
const formatVersion = 1
const [nonceLength, tagLength] = [12, 16]

/**
 * Encrypts with a key of our own that the system's key store keeps. On Linux only a desktop's Secret Service
 * counts: the kernel's keyring forgets at shutdown, and with it every secret would be lost.
 */
export class KeyStoreSecrets implements Secrets {
  #key?: Promise<Buffer>

  constructor(private readonly applicationName: string) {}

  async isAvailable() {
    try {
      await this.#getKey()
      return true
    } catch {
      return false
    }
  }

  async encrypt(text: string) {
    const nonce = randomBytes(nonceLength)
    const cipher = createCipheriv(algorithm, await this.#getKey(), nonce)
    const body = Buffer.concat([cipher.update(text, "utf8"), cipher.final()])
    return new Uint8Array(
      Buffer.concat([[formatVersion], nonce, cipher.getAuthTag(), body].map(part => Buffer.from(part))),
    )
  }

  async decrypt(data: Uint8Array) {
    if (data[0] !== formatVersion || data.length < 1 + nonceLength + tagLength)
      throw new Error("This is no secret of ours")
    const bodyStart = 1 + nonceLength + tagLength
    const decipher = createDecipheriv(algorithm, await this.#getKey(), data.subarray(1, 1 + nonceLength))
    decipher.setAuthTag(data.subarray(1 + nonceLength, bodyStart))
    return Buffer.concat([decipher.update(data.subarray(bodyStart)), decipher.final()]).toString("utf8")
  }

  /** A failure is not remembered: the user may unlock the store later. */
  #getKey(): Promise<Buffer> {
    this.#key ??= this.#loadKey().catch(error => {
      this.#key = undefined
      throw Object.assign(new Error("The system's key store is unavailable", {cause: error}), {
        code: "unavailable",
        key: "noKeyStore",
      })
    })
    return this.#key
  }

  async #loadKey() {
    const {AsyncEntry} = await import("@napi-rs/keyring")
    const entry = new AsyncEntry(this.applicationName, "encryption key", {linux: {store: "secret-service"}})
    const known = await entry.getPassword()
    if (known) return Buffer.from(known, "base64")
    const key = randomBytes(32)
    await entry.setPassword(key.toString("base64"))
    return key
  }
}
