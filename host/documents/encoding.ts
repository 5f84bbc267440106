import {isUtf8} from "node:buffer"

const encoder = new TextEncoder()

/** UTF-8, several times faster than `Buffer.from` for long texts. */
export function encode(text: string): Buffer {
  const {buffer, byteOffset, byteLength} = encoder.encode(text)
  return Buffer.from(buffer, byteOffset, byteLength)
}

/**
 * Whether a file's bytes read as the encoded text. Decoding a long file is slow; it is only needed for bytes
 * that are no UTF-8, since those don't survive the way back.
 */
export const readsAs = (bytes: Buffer, text: Buffer) =>
  bytes.equals(text) || (!isUtf8(bytes) && encode(bytes.toString()).equals(text))
