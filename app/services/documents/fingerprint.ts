/** Line ends don't count, nor do those at the end. */
const normalize = (text: string) => text.replaceAll("\r\n", "\n").replace(/\n+$/, "")

/** Tells whether a remembered view still fits a text: the length, a colon and a 32-bit FNV-1a hash. */
export function textFingerprint(text: string): string {
  const normalized = normalize(text)
  let hash = 2166136261
  for (let index = 0; index < normalized.length; index++)
    hash = Math.imul(hash ^ normalized.charCodeAt(index), 16777619)
  return `${normalized.length}:${hash >>> 0}`
}
