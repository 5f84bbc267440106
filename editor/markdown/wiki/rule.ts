import type {StateInline} from "markdown-it"
import {wikiLinkAt} from "./link"

/** An inline rule that makes a token of the given type of every wiki link; its meta is the `WikiLink`. */
export const wikiLinkRule = (tokenType: string) => (state: StateInline, silent: boolean) => {
  const {src: text, pos} = state
  if (silent || state.linkLevel > 0 || (text[pos] !== "[" && text[pos] !== "!")) return false
  const link = wikiLinkAt(text, pos)
  if (!link || link.to > state.posMax) return false
  const token = state.push(tokenType, "", 0)
  token.content = link.label
  token.meta = {...link}
  state.pos = link.to
  return true
}
