import {
  type ChangeSpec,
  type EditorState,
  type Line,
  StateEffect,
  StateField,
  type Transaction,
  type TransactionSpec,
} from "@codemirror/state"
import {type CodeContext, closingFence, codeContextAt} from "../../syntax"

const lengthenedFences = StateEffect.define()

/** Whether the last edit gave a block of code a line that would have closed it. */
export const lengthenedField = StateField.define<boolean>({
  create: () => false,
  update: (value, {docChanged, effects}) =>
    docChanged ? effects.some(effect => effect.is(lengthenedFences)) : value,
})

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

/** A line that closes a fence, if it stands in a block that such a fence opened. */
const closingLine = /^[ \t>]*(`{3,}|~{3,})[ \t]*$/

/** Length of a fence that keeps a line inside the block; 0 for a line that wouldn't close it. */
function neededFor(text: string, {code, character, opening}: Block) {
  const own = text.startsWith(code.prefix) ? text.slice(code.prefix.length) : text
  const run = /^ {0,3}(`{3,}|~{3,})[ \t]*$/.exec(own)?.[1]
  return run?.[0] === character && run.length >= opening.length ? run.length + 1 : 0
}

interface EditedText {
  from: number
  to: number
  /** The lines, as they are now, that could close a fence. */
  closing: Line[]
}

function editedTexts({changes, newDoc}: Transaction): EditedText[] {
  const edited: EditedText[] = []
  changes.iterChanges((from, to, fromB, toB) => {
    const closing: Line[] = []
    let line = newDoc.lineAt(fromB)
    while (true) {
      if (closingLine.test(line.text)) closing.push(line)
      if (line.to >= toB) break
      line = newDoc.line(line.number + 1)
    }
    edited.push({from, to, closing})
  })
  return edited
}

/** Lengthens the fences of a block when an edit gives its body a line that would close it. */
export function extendFencesOnEdit(transaction: Transaction): Transaction | readonly TransactionSpec[] {
  const isEdit = ["input", "delete", "move"].some(event => transaction.isUserEvent(event))
  const edited = transaction.docChanged && isEdit ? editedTexts(transaction) : []
  if (!edited.some(({closing}) => closing.length)) return transaction

  const {startState, changes, newDoc} = transaction
  const blocks = new Map<number, Block>()
  const outside: EditedText[] = []
  for (const text of edited) {
    const found = fencedBlockAt(startState, text.from)
    if (!found || text.from < found.code.from || text.to > found.code.to) {
      outside.push(text)
      continue
    }
    const start = found.code.node.from
    const block = blocks.get(start) ?? found
    blocks.set(start, block)
    const end = newDoc.lineAt(changes.mapPos(block.closing.from, 1)).from
    const inBody = text.closing.filter(({from}) => from < end)
    block.needed = Math.max(block.needed, ...inBody.map(line => neededFor(line.text, block)))
  }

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
  return insertions.length
    ? [transaction, {changes: insertions, effects: lengthenedFences.of(null), sequential: true}]
    : transaction
}
