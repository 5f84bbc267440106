import type {EditorState} from "@codemirror/state"
import {type CodeContext, closingFence, codeContextAt} from "../../syntax"
import {visualFilter} from "./visual-filter"

/** A closed block of code whose body holds the position. */
function closedBlockAt(state: EditorState, position: number) {
  const code = codeContextAt(state, position)
  const closing = code?.fenced && position >= code.from && position <= code.to && closingFence(code.node)
  return code && closing ? {code, closing} : undefined
}

const openingLine = ({doc}: EditorState, {node}: CodeContext) =>
  doc.sliceString(node.from, doc.lineAt(node.from).to)

/**
 * Gives code its fence back when a selection that began or ended outside it was replaced. A single fence would make
 * code of everything that follows.
 */
export const tornFenceFilter = visualFilter(
  transaction => {
    const {startState, changes, newDoc, newSelection} = transaction
    if (!transaction.docChanged) return transaction
    if (!transaction.isUserEvent("delete") && !transaction.isUserEvent("input")) return transaction
    const replaced: {from: number; to: number; end: number}[] = []
    changes.iterChanges((from, to, _fromB, end) => replaced.push({from, to, end}))
    const [range] = replaced
    if (!range || replaced.length > 1 || !startState.sliceDoc(range.from, range.to).includes("\n"))
      return transaction

    const {from, to, end} = range
    const before = closedBlockAt(startState, from)
    const after = closedBlockAt(startState, to)
    const loses = before && to >= before.closing.to ? before : undefined
    const begins = after && from <= after.code.node.from ? after : undefined
    if (!loses && !begins) return transaction

    const line = newDoc.lineAt(end)
    const rest = newDoc.sliceString(end, line.to)
    let insert = loses
      ? `\n${loses.code.prefix}${startState.sliceDoc(loses.closing.from, loses.closing.to)}`
      : ""
    if (begins) {
      const {prefix} = begins.code
      if (loses || newDoc.sliceString(line.from, end).trim()) insert += `\n${prefix.trimEnd()}\n${prefix}`
      insert += `${openingLine(startState, begins.code)}\n${prefix}`
    } else if (rest.trim()) insert += "\n\n"
    return [transaction, {changes: {from: end, insert}, selection: newSelection, sequential: true}]
  },
  {whileComposing: true},
)
