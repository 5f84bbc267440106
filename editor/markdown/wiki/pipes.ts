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
  let at = 0
  const parts = links.flatMap(link => {
    const before = source.slice(at, link.from)
    at = link.to
    return [before, link.raw.replaceAll("|", marker)]
  })
  state.src = parts.join("") + source.slice(at)
  hidden.set(state, {source, marker})
}

/** Puts the hidden pipes back before the inline rules run. */
export function restoreWikiPipes(state: StateCore) {
  const record = hidden.get(state)
  if (!record) return
  hidden.delete(state)
  state.src = record.source
  const {marker} = record
  for (const token of state.tokens) {
    if (token.content.includes(marker)) token.content = token.content.replaceAll(marker, "|")
    if (token.info.includes(marker)) token.info = token.info.replaceAll(marker, "|")
  }
}
