import type {EditorState} from "@codemirror/state"
import {enclosing, type TextRange} from "../../syntax"

/**
 * Text in the marks of a link, picture or HTML element around a range: an address with its title, a label, attributes.
 * It is source like code, which shows at the caret. A selection may end in the brackets around an address or label.
 */
export function hiddenSourceAround(state: EditorState, {from, to}: TextRange): TextRange | undefined {
  const side = from < to ? 1 : -1
  const node = enclosing(state, from, side, "Link", "Image", "LinkLabel", "HTMLTag")
  if (!node) return
  const isLink = /^(?:Link|Image)$/.test(node.name)
  const [, , opening, closing] = node.getChildren("LinkMark")
  const outer = isLink ? opening && closing && {from: opening.from, to: closing.to} : node
  if (!outer) return
  const source = {from: outer.from + 1, to: outer.to - 1}
  const reach = from < to && node.name !== "HTMLTag" ? outer : source
  return from >= reach.from && to <= reach.to ? source : undefined
}

/** What a range that lies in hidden source holds of it. */
export function partOfHiddenSource(state: EditorState, range: TextRange): TextRange | undefined {
  const source = hiddenSourceAround(state, range)
  return source && {from: Math.max(range.from, source.from), to: Math.min(range.to, source.to)}
}
