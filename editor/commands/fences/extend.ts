import type {ChangeSpec, EditorState, Transaction, TransactionSpec} from "@codemirror/state"
import {type CodeContext, codeContextAt} from "../../markdown/syntax-tree"
import {closingFence} from "../shared"

interface Block {
  code: CodeContext
  /** The marks; both have the same character. */
  opening: {to: number; length: number}
  closing: {from: number; to: number}
  character: string
  /** Length that the fences need so that no line of the body closes the block. */
  needed: number
}

function fencedBlockAt(state: EditorState, position: number): Block | undefined {
  const code = codeContextAt(state, position)
  if (!code?.fenced || code.math) return
  const opening = code.node.firstChild
  const closing = closingFence(code.node)
  if (opening?.name !== "CodeMark" || !closing) return
  const length = opening.to - opening.from
  const character = state.sliceDoc(opening.from, opening.from + 1)
  return {
    code,
    opening: {to: opening.to, length},
    closing: {from: closing.from, to: closing.to},
    character,
    needed: length,
  }
}

/** Length of a fence that keeps a line inside the block; 0 for a line that wouldn't close it. */
function neededFor(text: string, {code, character, opening}: Block) {
  const own = text.startsWith(code.prefix) ? text.slice(code.prefix.length) : text
  const run = /^ {0,3}(`{3,}|~{3,})[ \t]*$/.exec(own)?.[1]
  return run?.[0] === character && run.length >= opening.length ? run.length + 1 : 0
}

/** Lengthens the fences of a block when an edit gives its body a line that would close it. */
export function extendFencesOnEdit(transaction: Transaction): Transaction | readonly TransactionSpec[] {
  const isEdit = ["input", "delete", "move"].some(event => transaction.isUserEvent(event))
  if (!transaction.docChanged || !isEdit) return transaction
  const {startState, changes, newDoc} = transaction
  const blocks = new Map<number, Block>()
  const outside: {from: number; to: number}[] = []

  changes.iterChanges((fromA, toA, fromB, toB) => {
    const found = fencedBlockAt(startState, fromA)
    if (!found || fromA < found.code.from || toA > found.code.to) {
      outside.push({from: fromA, to: toA})
      return
    }
    const start = found.code.node.from
    const block = blocks.get(start) ?? found
    blocks.set(start, block)
    const closingLine = newDoc.lineAt(changes.mapPos(block.closing.from, 1)).number
    const last = Math.min(newDoc.lineAt(toB).number, closingLine - 1)
    for (let number = newDoc.lineAt(fromB).number; number <= last; number++)
      block.needed = Math.max(block.needed, neededFor(newDoc.line(number).text, block))
  })

  const insertions: ChangeSpec[] = []
  for (const {code, opening, closing, character, needed} of blocks.values()) {
    const isTouched = outside.some(({from, to}) => from <= closing.to && to >= code.node.from)
    if (needed <= opening.length || isTouched) continue
    const lengthen = (end: number, length: number) => {
      if (needed > length)
        insertions.push({from: changes.mapPos(end, -1), insert: character.repeat(needed - length)})
    }
    lengthen(opening.to, opening.length)
    lengthen(closing.to, closing.to - closing.from)
  }
  return insertions.length ? [transaction, {changes: insertions, sequential: true}] : transaction
}
