import {isolateHistory} from "@codemirror/commands"
import {syntaxTree} from "@codemirror/language"
import {isOpeningLine} from "../../markdown/front-matter/range"
import {isFrontMatterTyping} from "../../syntax"
import {insertedAtCaret, isTyping, visualFilter} from "./visual-filter"

/**
 * Front matter gets its closing line with the opening one. Who types it all the same, right above it, goes to its end;
 * a second one would make a rule or a heading of what follows.
 */
export const frontMatterEndFilter = visualFilter(
  transaction => {
    const {startState, newDoc, newSelection} = transaction
    if (!isTyping(transaction)) return transaction
    const {doc, selection} = startState
    const line = doc.lineAt(selection.main.head)
    if (line.text !== "--" || newDoc.lineAt(newSelection.main.head).text !== "---") return transaction
    const frontMatter = syntaxTree(startState).topNode.firstChild
    if (frontMatter?.name !== "FrontMatter" || doc.lineAt(frontMatter.to).number !== line.number + 1)
      return transaction
    return {
      changes: {from: line.from, to: line.to + 1},
      selection: {anchor: frontMatter.to - line.length - 1},
      annotations: isolateHistory.of("full"),
      userEvent: "input",
      scrollIntoView: true,
    }
  },
  {inSource: true},
)

/** A line of properties: a name with its value, an item, a comment or more of a value. */
const propertyLine = /^(?:\s|-\s|#|[^\s:][^:]*:(?:\s|$)|$)/

/**
 * Dashes typed in a note that begins with a rule would make properties of all text between. Written with asterisks, they
 * are a rule as well.
 */
export const ruleBelowRuleFilter = visualFilter(transaction => {
  const {startState, newDoc, newSelection} = transaction
  if (!isTyping(transaction)) return transaction
  const {from, to, number, text} = newDoc.lineAt(newSelection.main.head)
  if (text !== "---" || number === 1 || !isOpeningLine(newDoc.line(1).text)) return transaction
  const hasProperties = syntaxTree(startState).topNode.firstChild?.name === "FrontMatter"
  const between = newDoc.sliceString(newDoc.line(2).from, from).split("\n")
  if (hasProperties || isFrontMatterTyping(startState) || between.every(line => propertyLine.test(line)))
    return transaction
  return [transaction, {changes: {from, to, insert: "***"}, selection: {anchor: to}, sequential: true}]
})

/**
 * Text typed on the dashes around properties whose source shows goes between them, to a line of its own: where it was
 * typed it would make text of them all.
 */
export const frontMatterDashesFilter = visualFilter(
  transaction => {
    const {startState} = transaction
    const text = isTyping(transaction) ? insertedAtCaret(transaction)?.text : undefined
    const frontMatter = syntaxTree(startState).topNode.firstChild
    if (!text?.trim() || text.includes("\n") || frontMatter?.name !== "FrontMatter") return transaction
    const {doc, selection} = startState
    const {head} = selection.main
    const [opening, closing] = [doc.line(1), doc.lineAt(frontMatter.to)]
    const isAbove = head <= opening.to
    if (!isAbove && (head < closing.from || head >= closing.to)) return transaction
    const beside = doc.line(isAbove ? 2 : closing.number - 1)
    const isFree = !beside.length
    const from = isFree || isAbove ? beside.from : closing.from
    return {
      changes: {from, insert: isFree ? text : `${text}\n`},
      selection: {anchor: from + text.length},
      userEvent: "input.type",
      scrollIntoView: true,
    }
  },
  {inSource: true},
)
