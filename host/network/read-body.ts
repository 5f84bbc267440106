import type {Response} from "undici"

interface BodyLimit {
  /** In bytes. The transfer ends as soon as there are more. */
  limit: number
  /** What to throw then. */
  exceeded(): Error
}

/** Hands on an answer piece by piece, so that nobody can fill the memory with it. */
export async function readChunks(
  response: Response,
  {limit, exceeded}: BodyLimit,
  take: (chunk: Uint8Array) => void,
) {
  let received = 0
  // Leaving the loop early ends the transfer.
  for await (const chunk of response.body ?? []) {
    received += chunk.length
    if (received > limit) throw exceeded()
    take(chunk)
  }
}

/** Reads an answer to its end. */
export async function readBody(response: Response, limit: BodyLimit): Promise<Uint8Array> {
  const chunks: Uint8Array[] = []
  await readChunks(response, limit, chunk => chunks.push(chunk))
  return Buffer.concat(chunks)
}
