import type {MarkdownConfig} from "@lezer/markdown"
import type {StateInline} from "markdown-it"

// Where "~~" strikes nothing through it is text, not two marks of a subscript.

const tilde = "~".charCodeAt(0)

/** The end of the tildes at a place, where there are at least two. */
function tildesEnd(charAt: (position: number) => number, from: number): number | undefined {
  let end = from
  while (charAt(end) === tilde) end++
  return end - from > 1 ? end : undefined
}

export function plainTildesRule(state: StateInline, silent: boolean): boolean {
  const end = tildesEnd(position => state.src.charCodeAt(position), state.pos)
  if (!end) return false
  if (!silent) state.pending += state.src.slice(state.pos, end)
  state.pos = end
  return true
}

export const plainTildesSyntax: MarkdownConfig = {
  parseInline: [
    {
      name: "PlainTildes",
      before: "Emphasis",
      parse: (context, next, position) =>
        next === tilde ? (tildesEnd(at => context.char(at), position) ?? -1) : -1,
    },
  ],
}
