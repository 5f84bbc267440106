/*
 * Adds to a typing transaction what the typed quote markers still lack, as a second change on top
 * of the first. The old document tells whether a typed ">" opens a quote and what stands above it,
 * while the added text is placed by positions in the new one. Lines are collected by their new
 * start, so that two changes on one line don't add the same blanks twice.
 */
import {ChangeSet, type ChangeSpec, type EditorState, type Line, type Transaction} from "@codemirror/state"
import {
  childBeside,
  codeContextAt,
  isBlankQuoteLine,
  nodeAt,
  outward,
  quoteDepthOf,
  quotePrefix,
  topNode,
} from "../../syntax"
import {isTyping, visualFilter} from "./visual-filter"

/** The line to put above a new quote so that it doesn't go on the quote right above it. */
function lazyQuoteSeparator(state: EditorState, line: Line, prefix: string): string | undefined {
  if (line.number === 1) return
  const depth = quoteDepthOf(prefix)
  const above = state.doc.line(line.number - 1)
  if (isBlankQuoteLine(above.text) && quoteDepthOf(quotePrefix(above.text)) <= depth) return
  const quotes = [...outward(nodeAt(state, line.from + prefix.length, -1))].filter(
    node => node.name === "Blockquote",
  )
  // At depth 0, at(-0) would pick the first quote in the list, so the top node stands in. At depth
  // 1 with two quotes around, at(-1) is the outer one.
  const container = depth ? quotes.at(-depth) : topNode(state)
  const before = container && childBeside(container, line.from, -1)
  return before?.name === "Blockquote" && before.to > above.from ? `${prefix.trimEnd()}\n` : undefined
}

/** Blanks that are missing after the quote markers of a line. */
function missingBlanks({from, text}: Line): ChangeSpec[] {
  const changes: ChangeSpec[] = []
  const prefix = quotePrefix(text)
  // In ">>a" both markers lack a blank, which gives "> > a". A marker that ends its line gets none
  // yet.
  for (let index = prefix.indexOf(">"); index >= 0; index = prefix.indexOf(">", index + 1))
    if (index + 1 < text.length && !/[ \t]/.test(text.charAt(index + 1)))
      changes.push({from: from + index + 1, insert: " "})
  return changes
}

function followUps({startState, changes, newDoc}: Transaction): ChangeSpec[] {
  const lines = new Map<number, string>()
  changes.iterChanges((fromA, toA, _fromB, toB, inserted) => {
    if (!inserted.length) return
    const line = startState.doc.lineAt(fromA)
    const prefix = quotePrefix(line.text)
    const isInCode = codeContextAt(startState, fromA) !== undefined
    const after = newDoc.lineAt(toB)
    if (isInCode) return
    // A line that held just ">" had no blank to add until now: once "a" is typed, ">a" becomes ">
    // a".
    if (prefix && line.text === prefix) lines.set(after.from, lines.get(after.from) ?? "")
    const opensQuote =
      fromA === toA &&
      fromA >= line.from + prefix.length &&
      /^ {0,3}$/.test(line.text.slice(prefix.length)) &&
      /^ {0,3}>/.test(after.text.slice(prefix.length))
    if (opensQuote) lines.set(after.from, lazyQuoteSeparator(startState, line, prefix) ?? "")
  })
  return [...lines].flatMap(([from, separator]) => [
    ...(separator ? [{from, insert: separator}] : []),
    ...missingBlanks(newDoc.lineAt(from)),
  ])
}

/** While ">" is typed: blanks after quote markers, and a line that sets a new quote apart from the one above. */
export const quoteSpacingFilter = visualFilter(transaction => {
  if (transaction.startState.readOnly || !isTyping(transaction)) return transaction
  const changes = ChangeSet.of(followUps(transaction), transaction.newDoc.length)
  if (changes.empty) return transaction
  // Mapping with 1 puts a caret that stands right where a blank goes in behind that blank.
  return [transaction, {changes, selection: transaction.newSelection.map(changes, 1), sequential: true}]
})
