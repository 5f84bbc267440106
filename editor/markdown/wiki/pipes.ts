import type {StateCore} from "markdown-it"
import {wikiLinks} from "./link"

const hidden = new WeakMap<StateCore, {source: string; marker: string}>()

/** A character of the private use area that the text doesn't hold. */
function unusedCharacter(text: string): string | undefined {
  const used = new Set(text.match(/[\ue000-\uf8ff]/g))
  for (let code = 0xe000; code <= 0xf8ff; code++) {
    const character = String.fromCharCode(code)
    if (!used.has(character)) return character
  }
}

/**
 * Hides the "|" of wiki links from the block rules, so that "[[page|alias]]" doesn't split a table cell. One
 * character stands for one: offsets and lines stay.
 */
export function hideWikiPipes(state: StateCore) {
  const source = state.src
  if (!source.includes("[[") || !source.includes("|")) return
  const links = wikiLinks(source).filter(link => link.raw.includes("|"))
  const marker = links.length ? unusedCharacter(source) : undefined
  if (!marker) return
  const parts: string[] = []
  let at = 0
  for (const {from, to, raw} of links) {
    parts.push(source.slice(at, from), raw.replaceAll("|", marker))
    at = to
  }
  parts.push(source.slice(at))
  // Joined, not added: the block rules read single characters, and these are slow in a string made by "+".
  state.src = parts.join("")
  hidden.set(state, {source, marker})
}

/** Puts the hidden pipes back before the inline rules run. */
export function restoreWikiPipes(state: StateCore) {
  const record = hidden.get(state)
  if (!record) return
  hidden.delete(state)
  state.src = record.source
  const {marker} = record
  state.tokens.forEach(token => {
    if (token.content.includes(marker)) token.content = token.content.replaceAll(marker, "|")
    if (token.info.includes(marker)) token.info = token.info.replaceAll(marker, "|")
  })
}
