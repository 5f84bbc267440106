import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {enclosing, type TextRange} from "../../syntax"

/** The address of a link or picture with its title, with the brackets around it. */
function addressOf(node: SyntaxNode): TextRange | undefined {
  const [, , opening, closing] = node.getChildren("LinkMark")
  return opening && closing && {from: opening.from, to: closing.to}
}

/** The attributes in an HTML tag, with the signs around them. */
function attributesOf(state: EditorState, {from, to}: SyntaxNode): TextRange | undefined {
  const name = /^<[^\s>]+(?=\s)/.exec(state.sliceDoc(from, to))
  return name ? {from: from + name[0].length, to} : undefined
}

/**
 * Text in the marks of a link, picture or HTML element around a range: an address or attributes. It is source like code,
 * which shows at the caret. A selection may hold the brackets around it.
 */
export function hiddenSourceAround(state: EditorState, {from, to}: TextRange): TextRange | undefined {
  const node = enclosing(state, from, from < to ? 1 : -1, "Link", "Image", "HTMLTag")
  const outer = node && (node.name === "HTMLTag" ? attributesOf(state, node) : addressOf(node))
  if (!outer) return
  const source = {from: outer.from + 1, to: outer.to - 1}
  const reach = from < to ? outer : source
  return from >= reach.from && to <= reach.to ? source : undefined
}

/** What a range that lies in hidden source holds of it. */
export function partOfHiddenSource(state: EditorState, range: TextRange): TextRange | undefined {
  const source = hiddenSourceAround(state, range)
  return source && {from: Math.max(range.from, source.from), to: Math.min(range.to, source.to)}
}
