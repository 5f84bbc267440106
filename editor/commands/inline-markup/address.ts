import type {EditorState} from "@codemirror/state"
import {enclosing, type TextRange} from "../../syntax"

/**
 * The address of a link or picture around a range, with its title: source like code, which shows at the caret. Of a
 * selection with the brackets around it, it is what can be replaced.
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
