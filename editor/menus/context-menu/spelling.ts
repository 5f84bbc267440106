/*
 * Joins the letters just before the caret position under a point to those just after it; where no
 * text lies there, the word is empty.
 */
import {isText} from "../../page-nodes"

const letters = "[\\p{L}\\p{N}'’-]*"
const wordEnd = new RegExp(`${letters}$`, "u")
const wordStart = new RegExp(`^${letters}`, "u")

/** The word at a point of the window. */
export function wordAt(page: Document, x: number, y: number): string {
  const place = page.caretPositionFromPoint(x, y)
  if (!isText(place?.offsetNode)) return ""
  const {data} = place.offsetNode
  // The pattern may match nothing, so exec finds a match even between two spaces, and the word is
  // then "".
  const before = wordEnd.exec(data.slice(0, place.offset))![0]
  return before + wordStart.exec(data.slice(place.offset))![0]
}
