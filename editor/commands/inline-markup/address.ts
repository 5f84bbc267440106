import type {EditorState} from "@codemirror/state"
import {enclosing, type TextRange} from "../../syntax"

/**
 * The address of a link or picture around a range, with its title: source like code, which shows at the caret. A selection
 * may end in the brackets around it.
 */
export function addressAround(state: EditorState, {from, to}: TextRange): TextRange | undefined {
  const side = from < to ? 1 : -1
  const link = enclosing(state, from, side, "Link", "Image")
  const [, , opening, closing] = link?.getChildren("LinkMark") ?? []
  if (!opening || !closing) return
  const address = {from: opening.to, to: closing.from}
  const reach = from < to ? {from: opening.from, to: closing.to} : address
  return from >= reach.from && to <= reach.to ? address : undefined
}

/** What a range that lies in the address of a link holds of it. */
export function partOfAddress(state: EditorState, range: TextRange): TextRange | undefined {
  const address = addressAround(state, range)
  return address && {from: Math.max(range.from, address.from), to: Math.min(range.to, address.to)}
}
