/*
 * Turns API keys and custom headers into encrypted text for storage and back. `decryptAll` gives
 * the plain values for use, and `merge` works out what to store when settings change, from the
 * change and what was stored before. A secret that isn't replaced is carried over still encrypted,
 * without being decrypted.
 */
import type {AiCredentials, AiSettingsChange} from "../../packages/core/channels/ai"
import type {Secrets} from "../../shell"
import {setHeader, validateCustomHeaders} from "./settings-rules"
import {failure} from "./texts"

/** How a key and headers are stored: encrypted, as Base64; empty when there are none. */
export interface StoredCredentials {
  encryptedKey: string
  encryptedHeaders: string
}

interface Stored extends StoredCredentials {
  baseUrl: string
}

/** Keeps keys and headers in encrypted form only. */
export class CredentialKeeper {
  constructor(private readonly secrets: Secrets) {}

  private async decrypt(text: string) {
    return this.secrets.decrypt(Buffer.from(text, "base64"))
  }

  private async encrypt(text: string) {
    return Buffer.from(await this.secrets.encrypt(text)).toString("base64")
  }

  async decryptAll({encryptedKey, encryptedHeaders}: Partial<StoredCredentials>): Promise<AiCredentials> {
    // With nothing stored, the answer comes without asking for encryption, so settings without
    // secrets work where it is unavailable.
    if (!encryptedKey && !encryptedHeaders) return {apiKey: "", customHeaders: {}}
    if (!(await this.secrets.isAvailable())) throw failure("noEncryption")
    try {
      return {
        apiKey: encryptedKey ? await this.decrypt(encryptedKey) : "",
        customHeaders: encryptedHeaders ? JSON.parse(await this.decrypt(encryptedHeaders)) : {},
      }
    } catch {
      throw failure("credentialsUnreadable")
    }
  }

  /**
   * What to store beside changed settings.
   * @param stored what is replaced; its key and headers go to no other address than the one they were given for
   */
  async merge(
    change: AiSettingsChange,
    stored: Stored | undefined,
    baseUrl: string,
  ): Promise<StoredCredentials> {
    // The addresses are compared as exact strings: even an added slash at the end drops the stored
    // key and headers.
    const kept = stored?.baseUrl === baseUrl ? stored : undefined
    return {
      encryptedKey: await this.mergeKey(change, kept),
      encryptedHeaders: await this.mergeHeaders(change, kept),
    }
  }

  private async mergeKey({apiKey, clearApiKey}: AiSettingsChange, kept: Stored | undefined) {
    // A blank key means "unchanged", not "remove"; removing takes `clearApiKey`. A new key wins
    // over that flag.
    if (typeof apiKey !== "string" || !apiKey.trim()) return (!clearApiKey && kept?.encryptedKey) || ""
    if (!(await this.secrets.isAvailable())) throw failure("noEncryptionForKey")
    if (apiKey.length > 8192) throw failure("keyTooLong")
    return this.encrypt(apiKey.trim())
  }

  private async mergeHeaders(
    {customHeaders, clearCustomHeaders}: AiSettingsChange,
    kept: Stored | undefined,
  ) {
    const encryptedHeaders = (!clearCustomHeaders && kept?.encryptedHeaders) || ""
    if (customHeaders === undefined) return encryptedHeaders
    if (!(await this.secrets.isAvailable())) throw failure("noEncryption")
    // Stored headers that can't be decrypted count as none, so that new ones can still be saved.
    const headers = (await this.decryptAll({encryptedHeaders}).catch(() => undefined))?.customHeaders ?? {}
    for (const [name, value] of Object.entries(validateCustomHeaders(customHeaders))) {
      setHeader(headers, name, value)
      // An empty value removes a header: stored A and B with a change of B to "" leave A.
      if (!value) delete headers[name]
    }
    return Object.keys(headers).length ? this.encrypt(JSON.stringify(headers)) : ""
  }
}
