import type {StateCore} from "markdown-it"
import {skipCodeSpan} from "../html-tags"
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

/** Lines with code and a bar: one of a table, perhaps. */
const codeWithBar = /^(?=.*`)(?=.*\|).*$/gm

/** The line with other characters for the bars in its code. */
function hideInCode(line: string, marker: string): string {
  let hidden = ""
  for (let at = 0; at < line.length; ) {
    const end = line[at] === "`" ? skipCodeSpan(line, at) : at + (line[at] === "\\" ? 2 : 1)
    const part = line.slice(at, end)
    hidden += line[at] === "`" ? part.replace(/(?<!\\)\|/g, marker) : part
    at = end
  }
  return hidden
}

/**
 * Hides the "|" of wiki links and code from the block rules, so that "[[page|alias]]" doesn't split a table cell. One
 * character stands for one: offsets and lines stay.
 */
export function hideWikiPipes(state: StateCore) {
  const source = state.src
  if (!source.includes("|")) return
  const links = source.includes("[[") ? wikiLinks(source).filter(link => link.raw.includes("|")) : []
  const hasCode = source.search(codeWithBar) >= 0
  const marker = links.length || hasCode ? unusedCharacter(source) : undefined
  if (!marker) return
  const parts: string[] = []
  let at = 0
  for (const {from, to, raw} of links) {
    parts.push(source.slice(at, from), raw.replaceAll("|", marker))
    at = to
  }
  parts.push(source.slice(at))
  // Joined, not added: the block rules read single characters, and these are slow in a string made by "+".
  state.src = parts.join("").replace(codeWithBar, line => hideInCode(line, marker))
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
