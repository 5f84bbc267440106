import type {OpenDocument} from "../../services"

/** Bytes above which a document is only shown as source. */
const LARGE = 10 * 1024 * 1024

const known = new WeakMap<OpenDocument, {version: number; isLarge: boolean}>()

/** Answers whether a text is too large for the visual editor, and counts it once. */
export function isLargeDocument(document: OpenDocument): boolean {
  const {text, textVersion: version} = document.client
  const before = known.get(document)
  if (before?.version === version) return before.isLarge
  // A text has at most three bytes a character, so most texts need no counting.
  const isLarge = text.length * 3 > LARGE && new TextEncoder().encode(text).length > LARGE
  known.set(document, {version, isLarge})
  return isLarge
}
