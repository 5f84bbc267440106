import {type EditorState, StateEffect, StateField, type Text, type Transaction} from "@codemirror/state"
import {isClosingLine, isOpeningLine} from "../../markdown/front-matter/range"
import {visualModeFacet} from "./modes"

/** Says whether the front matter on line 1 is still being typed. */
export const setFrontMatterTyping = StateEffect.define<boolean>()

const opensFrontMatter = (doc: Text) => isOpeningLine(doc.line(1).text)

/** Whether a change wrote a closing line; lines that it merely pushed down don't count. */
function wroteClosingLine({changes, newDoc}: Transaction) {
  let found = false
  changes.iterChangedRanges((_fromA, _toA, fromB, toB) => {
    const last = newDoc.lineAt(toB).number
    for (let number = Math.max(2, newDoc.lineAt(fromB).number); !found && number <= last; number++) {
      const line = newDoc.line(number)
      const pushedDown = fromB < toB && line.from === toB
      found = !pushedDown && isClosingLine(line.text)
    }
  })
  return found
}

/** Whether the user has just typed the last dashes of an opening line. */
function typedOpening(transaction: Transaction) {
  const {startState, changes} = transaction
  if (startState.readOnly) return false
  const typed = transaction.isUserEvent("input.type") && !transaction.isUserEvent("input.type.compose")
  if (!typed && !transaction.isUserEvent("redo")) return false
  const line = startState.doc.line(1)
  if (!/^\ufeff?-{0,2}$/.test(line.text)) return false
  let found = false
  changes.iterChanges((fromA, toA, _fromB, _toB, inserted) => {
    found ||= fromA === line.to && toA === line.to && /^-{1,3}$/.test(inserted.toString())
  })
  return found
}

/**
 * True from the moment the user has typed "---" as the first line until the front matter is closed.
 * Until then the text below is neither front matter, nor is the line a rule.
 */
export const frontMatterTypingField = StateField.define<boolean>({
  create: () => false,
  update(typing, transaction) {
    if (!transaction.state.facet(visualModeFacet)) return false
    const effect = transaction.effects.find(effect => effect.is(setFrontMatterTyping))
    if (effect) return effect.value
    if (!transaction.docChanged) return typing
    if (!opensFrontMatter(transaction.newDoc)) return false
    return typing ? !wroteClosingLine(transaction) : typedOpening(transaction)
  },
})

export const isFrontMatterTyping = (state: EditorState) => state.field(frontMatterTypingField, false) ?? false

const closedDocuments = new WeakMap<Text, boolean>()

function hasClosingLine(doc: Text) {
  let closed = closedDocuments.get(doc)
  if (closed === undefined) {
    closed = false
    for (const text of doc.iterLines(Math.min(2, doc.lines)))
      if (isClosingLine(text)) {
        closed = true
        break
      }
    closedDocuments.set(doc, closed)
  }
  return closed
}

/** Whether line 1 opens front matter that nothing closes yet. */
export const isFrontMatterPending = (state: EditorState) =>
  opensFrontMatter(state.doc) && (isFrontMatterTyping(state) || !hasClosingLine(state.doc))

/** The text that closes pending front matter, where it goes, and what then stands where. */
export function frontMatterClosing(state: EditorState) {
  const from = state.doc.line(1).to
  return {from, insert: "\n\n---", end: from + 5, body: from + 1}
}

/** Offset of the first dash, after a byte order mark if there is one. */
export const firstDash = (doc: Text) => (doc.sliceString(0, 1) === "\ufeff" ? 1 : 0)

const maskedDocuments = new WeakMap<Text, Text>()

/** The document with its first dash replaced while front matter is being typed, so that nothing reads as such. */
export function frontMatterMaskedDocument(state: EditorState, doc = state.doc): Text {
  if (!isFrontMatterTyping(state)) return doc
  let masked = maskedDocuments.get(doc)
  if (!masked) {
    const dash = firstDash(doc)
    masked = doc.replace(dash, dash + 1, state.toText("x"))
    maskedDocuments.set(doc, masked)
  }
  return masked
}
