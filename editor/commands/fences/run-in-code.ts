import {insertNewlineAndIndent, isolateHistory} from "@codemirror/commands"
import {ensureSyntaxTree, getIndentation, indentString, indentUnit} from "@codemirror/language"
import {EditorSelection, EditorState, type StateCommand, Transaction} from "@codemirror/state"
import {fenceLanguage} from "../../markdown"
import {type CodeContext, codeBodyDocument, rawLineStart} from "../../syntax"
import {findFenceLanguage, indentationOf} from "../../syntax/languages"
import {smallestChange} from "../inline-markup/render"
import {arranged} from "../replace/arranged"
import type {CommandTarget} from "../target"

/** Above this length of code, Enter works on the whole document instead of a copy of the code. */
const largeBody = 65_536

/** The most that a key waits for the code to be parsed. */
const patience = 15

/** The language support of a block's language, if it is loaded. */
const supportOf = ({language}: CodeContext) => findFenceLanguage(fenceLanguage(language))?.support ?? []

/** As much of a block, in characters, shows how it is indented. */
const sample = 10_000

/** One step of the indentation that the code has. */
const stepOf = (state: EditorState, context: CodeContext) =>
  indentationOf(codeBodyDocument(state, {...context, to: Math.min(context.to, context.from + sample)}).doc)

/** The lines of a selection in a body and the line on either side. */
function aroundSelection(state: EditorState, context: CodeContext): CodeContext {
  const {doc, selection} = state
  const first = doc.lineAt(selection.main.from).number
  const last = doc.lineAt(selection.main.to).number
  let {from, to} = context
  const start = doc.line(Math.max(1, first - 1))
  if (start.from > context.bodyFrom) from = rawLineStart(state, context.node, start)
  to = Math.min(to, doc.line(Math.min(doc.lines, last + 1)).to)
  return {...context, from, to, bodyFrom: Math.max(context.bodyFrom, start.from)}
}

/**
 * Runs a command on a block's code alone, without what its quote or list puts before each line, and under the
 * rules of the code's own language.
 * @param nearby give the command only the selected lines and one on either side
 */
export function runInCodeBlock(
  target: CommandTarget,
  context: CodeContext,
  command: StateCommand,
  nearby = false,
): boolean {
  const {state} = target
  const isInside = ({from, to}: {from: number; to: number}) => from >= context.from && to <= context.to
  if (!state.selection.ranges.every(isInside)) return false
  const part = nearby ? aroundSelection(state, context) : context
  const body = codeBodyDocument(state, part)
  const copy = EditorState.create({
    doc: body.doc,
    selection: EditorSelection.create(
      state.selection.ranges.map(({anchor, head}) =>
        EditorSelection.range(body.local(anchor), body.local(head)),
      ),
      state.selection.mainIndex,
    ),
    extensions: [
      EditorState.allowMultipleSelections.of(true),
      EditorState.readOnly.of(state.readOnly),
      indentUnit.of(stepOf(state, context)),
      supportOf(part),
    ],
  })
  // The language looks at the text before the selection to indent what follows.
  ensureSyntaxTree(copy, copy.selection.main.to, patience)
  const inner = copy.update({}).state

  let result: Transaction | undefined
  const handled = command({state: inner, dispatch: transaction => (result = transaction)})
  if (result?.docChanged) dispatchOuter(target, part, body, result)
  return handled
}

/**
 * Repeats in the document what a command did to the code. Lines that it wrote begin as all lines of the block do; a
 * blank one needs that only for the caret.
 */
function dispatchOuter(
  {state, dispatch}: CommandTarget,
  {prefix}: CodeContext,
  body: ReturnType<typeof codeBodyDocument>,
  inner: Transaction,
) {
  const {newDoc, newSelection, startState} = inner
  const changed = changedLines(inner)
  const start = body.parent(changed.from)
  const end = body.parent(changed.oldTo)
  const first = newDoc.lineAt(changed.from).number
  const hasCaret = newSelection.ranges.map(({head}) => newDoc.lineAt(head).number)
  let written = ""
  /** Where each line's own text begins in what is written. */
  const starts: number[] = []
  for (let number = first; number <= newDoc.lineAt(changed.to).number; number++) {
    const {text} = newDoc.line(number)
    const missing = number > first ? prefix : prefix.slice(start - state.doc.lineAt(start).from)
    written += number > first ? "\n" : ""
    written += text || hasCaret.includes(number) ? missing : missing.trimEnd()
    starts.push(written.length)
    written += text
  }
  const outerPosition = (position: number) => {
    if (position < changed.from) return body.parent(position)
    const grown = written.length - (end - start)
    if (position > changed.to) return body.parent(position - newDoc.length + startState.doc.length) + grown
    const line = newDoc.lineAt(position)
    return start + starts[line.number - first]! + position - line.from
  }
  dispatch(
    state.update({
      changes: smallestChange(start, state.sliceDoc(start, end), written),
      selection: EditorSelection.create(
        newSelection.ranges.map(({anchor, head}) =>
          EditorSelection.range(outerPosition(anchor), outerPosition(head)),
        ),
        newSelection.mainIndex,
      ),
      scrollIntoView: true,
      annotations: [isolateHistory.of("after"), arranged.of(true)],
      userEvent: inner.annotation(Transaction.userEvent) ?? "input",
    }),
  )
}

/** From where to where whole lines are no longer what they were, and where that ended before. */
function changedLines({changes, newDoc, startState}: Transaction) {
  let [from, to, oldTo] = [newDoc.length, 0, 0]
  changes.iterChangedRanges((_fromA, toA, fromB, toB) => {
    from = Math.min(from, fromB)
    to = toB
    oldTo = toA
  })
  return {from: newDoc.lineAt(from).from, to: newDoc.lineAt(to).to, oldTo: startState.doc.lineAt(oldTo).to}
}

/** Enter in a fenced block: the code's language decides how the new line is indented. */
export function codeBlockEnter(target: CommandTarget, context: CodeContext): boolean {
  const isLarge = context.to - context.bodyFrom > largeBody
  const {state} = target
  // Elsewhere the document's own tree, which is there already, gives the same indentation.
  const isOther = context.prefix || stepOf(state, context) !== state.facet(indentUnit)
  const needsCopy = isOther && !isLarge && state.selection.ranges.length === 1
  return needsCopy ? runInCodeBlock(target, context, insertNewlineAndIndent) : insertNewlineAndIndent(target)
}

/** Gives the line of the caret the indentation that the code's language asks for. */
export const indentCodeLine: StateCommand = ({state, dispatch}) => {
  const {from, text} = state.doc.lineAt(state.selection.main.head)
  const columns = getIndentation(state, from)
  if (columns === null) return false
  const insert = indentString(state, columns)
  dispatch(state.update({changes: {from, to: from + text.search(/\S|$/), insert}}))
  return true
}
