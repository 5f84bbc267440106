import {sanitizeDrawing} from "../../markdown"
import {Pace} from "../../pace"

/** As many elements are made safe and laid out in a moment. */
const pieceSize = 100

const isLong = (part: Node): part is Element =>
  part instanceof Element && part.getElementsByTagName("*").length > pieceSize

/**
 * Takes over a picture that was drawn elsewhere, made safe, piece by piece: a long one would hold the page for as long
 * as it took to draw.
 */
export async function takeOver(markup: string, target: Element, signal: AbortSignal) {
  const pace = new Pace()
  const take = async (part: ChildNode, place: Element) => {
    if (pace.isSpent) await pace.rest()
    if (signal.aborted) return
    const inner = isLong(part) ? [...part.childNodes] : []
    for (const each of inner) each.remove()
    if (part instanceof Element) sanitizeDrawing(part)
    // What is not safe yet stays where nothing runs or loads.
    const taken = inner.length ? part.cloneNode() : part
    place.append(taken)
    for (const each of inner) {
      part.appendChild(each)
      await take(each, taken as Element)
    }
  }
  const drawn = new DOMParser().parseFromString(markup, "text/html").querySelector("svg")
  if (drawn) await take(drawn, target)
}
