import type {Text} from "@codemirror/state"
import {foldCase} from "../../syntax/fold-case"

/** Characters looked at together: a match near by costs no copy of a long text. */
const STRETCH = 64 * 1024

/** The first match that begins at or behind a position, whatever its case; -1 without one. */
function findForwards(doc: Text, wanted: string, from: number): number {
  for (let start = from; start + wanted.length <= doc.length; start += STRETCH) {
    const at = foldCase(doc.sliceString(start, start + STRETCH + wanted.length - 1)).indexOf(wanted)
    if (at >= 0) return start + at
  }
  return -1
}

/** The last match that begins at or before a position. */
function findBackwards(doc: Text, wanted: string, from: number): number {
  for (let end = from + 1; end > 0; end -= STRETCH) {
    const start = Math.max(0, end - STRETCH)
    const at = foldCase(doc.sliceString(start, end + wanted.length - 1)).lastIndexOf(wanted)
    if (at >= 0) return start + at
  }
  return -1
}

/** The next match from a position on, going round at the end of the text. */
export function findText(doc: Text, query: string, from: number, backwards = false): number {
  const wanted = foldCase(query)
  if (!wanted) return -1
  if (!backwards) {
    const next = findForwards(doc, wanted, from)
    return next < 0 ? findForwards(doc, wanted, 0) : next
  }
  const previous = from < 0 ? -1 : findBackwards(doc, wanted, from)
  return previous < 0 ? findBackwards(doc, wanted, doc.length) : previous
}
