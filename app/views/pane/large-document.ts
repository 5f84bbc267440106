/** Bytes above which a document is only shown as source. */
const LARGE = 10 * 1024 * 1024
const MAX_REMEMBERED = 6

/** Answers whether a text is too large for the visual editor; the last answers are remembered. */
export function createLargeDocumentTest() {
  const known = new Map<string, {text: string; isLarge: boolean}>()

  return (path: string, text: string): boolean => {
    const before = known.get(path)
    // A text has at most three bytes a character, so most texts need no counting.
    const isLarge =
      before?.text === text
        ? before.isLarge
        : text.length * 3 > LARGE && new TextEncoder().encode(text).length > LARGE
    known.delete(path)
    known.set(path, {text, isLarge})
    for (const oldest of [...known.keys()].slice(0, -MAX_REMEMBERED)) known.delete(oldest)
    return isLarge
  }
}
