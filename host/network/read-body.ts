import type {Response} from "undici"

interface ReadBodyOptions {
  /** In bytes. The transfer ends as soon as there are more. */
  limit: number
  /** What to throw then. */
  exceeded(): Error
  onProgress?(received: number): void
}

/** Reads an answer to its end, piece by piece, so that nobody can fill the memory with it. */
export async function readBody(
  response: Response,
  options: ReadBodyOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const {limit, exceeded, onProgress} = options
  const chunks: Uint8Array[] = []
  let received = 0
  // Leaving the loop early ends the transfer.
  for await (const chunk of response.body ?? []) {
    received += chunk.length
    if (received > limit) throw exceeded()
    chunks.push(chunk)
    onProgress?.(received)
  }
  const body = new Uint8Array(received)
  let at = 0
  for (const chunk of chunks) {
    body.set(chunk, at)
    at += chunk.length
  }
  return body
}
