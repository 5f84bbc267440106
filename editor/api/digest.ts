/** Length and 32-bit FNV-1a hash of a text's UTF-16 code units. */
export function textDigest(text: string): string {
  let hash = 2166136261
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  return `${text.length}:${hash >>> 0}`
}
