// What a caret in a half-written link stands for: a file, or a place in one.
import type {EditorState} from "@codemirror/state"
import {decodeAddress, hasScheme} from "../../../packages/core"
import {isSyntaxEnabled} from "../../markdown"
import {isEscapedAt, unescapeWikiText} from "../../markdown/wiki/link"
import type {ReferenceSyntax} from "../../options"
import {codeContextAt, nodeAt, outward, syntaxOptionsFacet} from "../../syntax"

/** How far a link is looked for on a line, to either side. */
const reach = 4096

export interface LinkTarget {
  syntax: ReferenceSyntax
  /** The whole path or fragment that a completion replaces, also behind the caret. */
  from: number
  to: number
  /** What is typed of it up to the caret, as it is meant. */
  query: string
  /** The file before the "#", for a place in it; empty for the same document. */
  file?: string
  /** What the text behind it lacks to make it a link. */
  closing: string
}

const rawNodes = /^(?:InlineCode|FencedCode|CodeBlock|HTMLBlock|Comment|HTMLTag|Image)$/

const isDrive = (path: string) => /^[a-z]:[\\/]/i.test(path)

/** Whether a path can be that of a file: no address of the web, and nothing that ends a link. */
const isFilePath = (path: string) =>
  !/[<>?\0-\x1f]/.test(path) && !path.startsWith("//") && (!hasScheme(path) || isDrive(path))

/** The part of a line around a position. */
interface Stretch {
  text: string
  /** The position, in the text. */
  at: number
  offset: number
}

function stretchAt({doc}: EditorState, position: number): Stretch {
  const line = doc.lineAt(position)
  const offset = Math.max(line.from, position - reach)
  return {
    text: doc.sliceString(offset, Math.min(line.to, position + reach)),
    at: position - offset,
    offset,
  }
}

/** The end of a wiki link's target: an unescaped "|" or bracket. */
function wikiTargetEnd(text: string, start: number) {
  for (let at = start; at < text.length; at++)
    if (text[at] === "\\" && /[|\]]/.test(text[at + 1] ?? "")) at++
    else if (/[|[\]]/.test(text[at]!)) return at
  return text.length
}

function wikiTargetAt({text, at, offset}: Stretch): LinkTarget | undefined {
  const opening = text.lastIndexOf("[[", at - 2)
  if (opening < 0 || text[opening - 1] === "[") return
  if (isEscapedAt(text, text[opening - 1] === "!" ? opening - 1 : opening)) return
  const start = opening + 2
  const end = wikiTargetEnd(text, start)
  if (at < start || at > end) return
  const typed = unescapeWikiText(text.slice(start, at))
  if (!isFilePath(typed)) return
  // Without the closing brackets, what follows belongs to the text.
  const isOpen = end === text.length || text[end] === "["
  const closing = isOpen ? "]]" : ""
  const hash = text.slice(start, isOpen ? at : end).indexOf("#")
  const target = (from: number, to: number, query: string, file?: string): LinkTarget => ({
    syntax: "wiki",
    from: offset + from,
    to: offset + to,
    query,
    file,
    closing,
  })
  const last = isOpen ? at : end
  if (hash < 0 || start + hash >= at) return target(start, hash < 0 ? last : start + hash, typed)
  const typedHash = typed.indexOf("#")
  return target(start + hash + 1, last, typed.slice(typedHash + 1), typed.slice(0, typedHash))
}

/** Start of the "[" that a "]" closes, or -1. */
function labelStart(text: string, close: number) {
  for (let at = close - 1, depth = 0; at >= 0; at--) {
    if (!/[[\]]/.test(text[at]!) || isEscapedAt(text, at)) continue
    if (text[at] === "]") depth++
    else if (depth-- === 0) return at
  }
  return -1
}

/** The end of a link's destination; beyond the text when nothing ends it. */
function destinationEnd(text: string, start: number, isAngled: boolean) {
  for (let at = start, depth = 0; at < text.length; at++) {
    const character = text[at]!
    if (character === "\\") at++
    else if (isAngled ? character === ">" : character === ")" && depth-- === 0) return at
    else if (character === "(") depth++
    else if (!isAngled && /^\s+["'(]/.test(text.slice(at))) return at
  }
  return text.length + 1
}

const unescapeDestination = (text: string) => text.replace(/\\(?=[\\()[\]<> ])/g, "")

function linkTargetAt({text, at, offset}: Stretch): LinkTarget | undefined {
  const close = text.lastIndexOf("](", at - 2)
  const opening = close < 0 ? -1 : labelStart(text, close)
  if (opening < 0 || text[opening - 1] === "!" || isEscapedAt(text, opening)) return
  const isAngled = text[close + 2] === "<"
  const start = close + (isAngled ? 3 : 2)
  const found = destinationEnd(text, start, isAngled)
  if (at < start || at > found) return
  const isOpen = found > text.length
  const end = isOpen ? at : found
  const hash = text.slice(start, end).indexOf("#")
  const read = (from: number, to: number) => decodeAddress(unescapeDestination(text.slice(from, to)))
  const isInFragment = hash >= 0 && start + hash < at
  const file = read(start, isInFragment ? start + hash : at)
  if (!isFilePath(file)) return
  const from = isInFragment ? start + hash + 1 : start
  return {
    syntax: "markdown",
    from: offset + from,
    to: offset + (hash >= 0 && !isInFragment ? start + hash : end),
    query: read(from, at),
    file: isInFragment ? file : undefined,
    closing: isOpen ? (isAngled ? ">)" : ")") : "",
  }
}

/** The path or fragment of a link that a position stands in, while it is being written or changed. */
export function linkTargetContext(state: EditorState, position: number): LinkTarget | undefined {
  if (codeContextAt(state, position)) return
  if ([...outward(nodeAt(state, position, -1))].some(({name}) => rawNodes.test(name))) return
  const stretch = stretchAt(state, position)
  const hasWikiLinks = isSyntaxEnabled(state.facet(syntaxOptionsFacet), "extended", "wiki_links")
  return (hasWikiLinks ? wikiTargetAt(stretch) : undefined) ?? linkTargetAt(stretch)
}
