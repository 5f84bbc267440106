import {type Extension, StateField, type Transaction} from "@codemirror/state"
import {isSynchronization} from "../../syntax/raw-text"
import {insertedAtCaret, isTyping, visualFilter} from "./visual-filter"

/** What has to stand around the next words, so that they don't join others. */
interface TrimmedSpace {
  before: string
  after: string
}

/** The space that another program has taken from around the caret: the blanks behind a word, or an empty paragraph. */
function takenSpace({startState, newDoc, newSelection}: Transaction): TrimmedSpace | undefined {
  const {head, empty} = startState.selection.main
  const old = startState.doc.lineAt(head)
  const caret = newSelection.main.head
  const line = newDoc.lineAt(caret)
  if (!empty || !line.text.trim()) return undefined
  const isAtEnd = caret === line.to && !/\s$/.test(line.text)
  if (old.text.trim()) {
    const [blanks] = /[ \t]*$/.exec(old.text.slice(0, head - old.from))!
    return blanks && isAtEnd ? {before: blanks, after: ""} : undefined
  }
  if (caret === line.from) return {before: "", after: "\n\n"}
  return isAtEnd ? {before: "\n\n", after: ""} : undefined
}

const trimmedSpaceField = StateField.define<TrimmedSpace | undefined>({
  create: () => undefined,
  update(space, transaction) {
    if (!transaction.docChanged && !transaction.selection) return space
    return isSynchronization(transaction) ? (takenSpace(transaction) ?? space) : undefined
  },
})

/**
 * Programs that format files trim them as soon as they are saved, while somebody only pauses: the next words get the
 * space back that was there for them.
 */
export const trimmedSpaceFilter: Extension = [
  trimmedSpaceField,
  visualFilter(transaction => {
    const space = transaction.startState.field(trimmedSpaceField)
    const typed = space && isTyping(transaction) ? insertedAtCaret(transaction) : undefined
    if (!space || !typed || /^\s/.test(typed.text)) return transaction
    const changes = [
      {from: typed.from, insert: space.before},
      {from: typed.to, insert: space.after},
    ]
    return [transaction, {changes, sequential: true}]
  }),
]
