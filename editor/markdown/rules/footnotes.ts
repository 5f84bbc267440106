/*
 * Reads footnotes in three places of a parse. A block rule turns definitions into paragraphs with
 * a marker token, a core rule then escapes references that begin a top-level paragraph, and an
 * inline rule turns the remaining ones into tokens and numbers them in the environment.
 */
import type {StateBlock, StateCore, StateInline} from "markdown-it"
import type {MarkdownEnvironment, Tokenizer} from "../tokens"
import {lineStart, lineText} from "./line"

// A label is as long as a link's at most; so texts full of "[^" cost no more than others.
const label = String.raw`\[\^([^\]\n]{1,999})\]`
const definitionStart = new RegExp(`^${label}:([ \\t]*)`)
const leadingReference = new RegExp(`^${label}(?!:)`)
/**
 * Being sticky, it matches at `lastIndex` alone, which has to be set before each use.
 */
const reference = new RegExp(label, "y")

/** "[^label]: text" and the lines below it that are indented by four columns. */
function definition(state: StateBlock, line: number, endLine: number, silent: boolean): boolean {
  if (lineStart(state, line) !== "[") return false
  const text = lineText(state, line)
  const start = definitionStart.exec(text)
  // A silent call only asks whether a definition begins here, which is how one can end the
  // paragraph above it.
  if (!start || silent) return start !== null

  const indent = state.blkIndent + 4
  let next = line + 1
  // At a block indent of 0, lines from column 4 on belong to the definition. An empty line has no
  // indent and ends it.
  while (next < endLine && state.sCount[next]! >= indent) next++
  const [prefix, name = "", space = ""] = start
  const content = [text.slice(prefix.length)]
  if (next > line + 1) content.push(state.getLines(line + 1, next, indent, false))

  // True when a paragraph, or another definition, ends on the line directly above.
  const isOnNextLine = state.tokens.at(-1)?.type === "paragraph_close" && !state.isEmpty(line - 1)
  const open = state.push("paragraph_open", "p", 1)
  open.meta = {isOnNextLine}
  open.map = [line, next]
  open.attrs = [
    ["class", "qz-footnote-definition"],
    ["id", `def-^${name}`],
  ]
  const marker = state.push("qz_footnote_definition_prefix", "span", 0)
  marker.content = `[^${name}]:`
  marker.meta = {space}
  const inline = state.push("inline", "", 0)
  inline.content = content.join("\n").trimEnd()
  inline.map = [line, next]
  inline.children = []
  // Tells `leadingLiteral` to leave this text alone, even if it begins with a reference.
  inline.meta = {footnoteDefinition: true}
  state.push("paragraph_close", "p", -1)
  state.line = next
  return true
}

/** A reference that a top-level paragraph begins with stays text: it is a definition without its colon. */
function leadingLiteral({tokens}: StateCore) {
  tokens.forEach((token, index) => {
    if (token.type !== "inline" || !token.content.startsWith("[^") || token.meta?.footnoteDefinition) return
    const opening = tokens[index - 1]
    if (opening?.type !== "paragraph_open" || opening.level > 0) return
    // "[^a] text" becomes "\[^a] text", and the escape rule then makes the bracket plain text.
    if (leadingReference.test(token.content)) token.content = `\\${token.content}`
  })
}

/** "[^label]" in a text. Footnotes are numbered by their first references. */
function footnoteReference(state: StateInline, silent: boolean): boolean {
  if (!state.src.startsWith("[^", state.pos)) return false
  reference.lastIndex = state.pos
  const match = reference.exec(state.src)
  // Inside formatted text `posMax` is moved inwards, and a reference must not reach past it.
  if (!match || reference.lastIndex > state.posMax) return false
  if (!silent) {
    const environment = state.env as MarkdownEnvironment
    const name = match[1]!
    const footnotes = (environment.footnotes ??= {refs: {}, list: []})
    // The first label gets 0, the next new one 1, and a repeated label keeps its number. The colon
    // keeps a label such as "constructor" from finding a property that objects inherit.
    footnotes.refs[`:${name}`] ??= footnotes.list.push({label: name}) - 1
    state.push("qz_footnote_reference", "sup", 0).meta = {label: name}
  }
  state.pos += match[0].length
  return true
}

export function footnotePlugin(md: Tokenizer) {
  // A definition also reads as a link reference definition, so this rule has to come first.
  md.block.ruler.before("reference", "qz_footnote_definition", definition, {alt: ["paragraph"]})
  md.core.ruler.before("inline", "qz_leading_footnote_literal", leadingLiteral)
  md.inline.ruler.before("link", "qz_footnote_reference", footnoteReference)
}
