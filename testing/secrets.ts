import type {Secrets} from "../shell"

/** A key store for tests: what it encrypts can't be read by eye, and it can be locked. */
export function standInSecrets(): Secrets & {isLocked: boolean} {
  const mix = (bytes: Uint8Array) => bytes.map(byte => byte ^ 0x5a)
  const check = (isLocked: boolean) => {
    if (isLocked) throw new Error("The system's key store is unavailable")
  }
  return {
    isLocked: false,
    async isAvailable() {
      return !this.isLocked
    },
    async encrypt(text) {
      check(this.isLocked)
      return mix(new TextEncoder().encode(text))
    },
    async decrypt(data) {
      check(this.isLocked)
      return new TextDecoder().decode(mix(Uint8Array.from(data)))
    },
  }
}
