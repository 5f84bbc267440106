import {insertNewlineAndIndent, isolateHistory} from "@codemirror/commands"
import {ensureSyntaxTree} from "@codemirror/language"
import {
  type ChangeSpec,
  EditorSelection,
  EditorState,
  type StateCommand,
  Transaction,
} from "@codemirror/state"
import {type CodeContext, codeBodyDocument} from "../../syntax"
import {fenceLanguageAlias, findFenceLanguage} from "../../syntax/languages"
import type {CommandTarget} from "../target"

/** Above this length of code, Enter works on the whole document instead of a copy of the code. */
const largeBody = 65_536

/** The most that a key waits for the code to be parsed. */
const patience = 15

/** The language support of a block's language, if it is loaded. */
function supportOf({language}: CodeContext) {
  const alias = fenceLanguageAlias(language.split(/\s/)[0]!)
  return findFenceLanguage(alias)?.support ?? []
}

/** The lines of a selection in a body and the line on either side. */
function aroundSelection({doc, selection}: EditorState, context: CodeContext): CodeContext {
  const first = doc.lineAt(selection.main.from).number
  const last = doc.lineAt(selection.main.to).number
  const {prefix} = context
  let {from, to} = context
  const start = doc.line(Math.max(1, first - 1))
  if (start.from > context.bodyFrom) from = start.from + (start.text.startsWith(prefix) ? prefix.length : 0)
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
      supportOf(part),
    ],
  })
  // The language looks at the text before the selection to indent what follows.
  ensureSyntaxTree(copy, copy.selection.main.to, patience)
  const inner = copy.update({}).state

  let result: Transaction | undefined
  const handled = command({state: inner, dispatch: transaction => (result = transaction)})
  if (!result) return handled
  dispatchOuter(target, part, body, result)
  return true
}

/** Repeats in the document what a command did to the code. */
function dispatchOuter(
  {state, dispatch}: CommandTarget,
  {prefix}: CodeContext,
  body: ReturnType<typeof codeBodyDocument>,
  inner: Transaction,
) {
  const changes: ChangeSpec[] = []
  /** Inserted pieces, with where they stand in the code and in the document afterwards. */
  const inserted: {from: number; to: number; outer: number; text: string}[] = []
  let grown = 0
  inner.changes.iterChanges((fromA, toA, fromB, toB, text) => {
    const [from, to] = [body.parent(fromA), body.parent(toA)]
    const insert = text.toString().replaceAll("\n", `\n${prefix}`)
    changes.push({from, to, insert})
    inserted.push({from: fromB, to: toB, outer: from + grown, text: text.toString()})
    grown += insert.length - (to - from)
  })
  const changeSet = state.changes(changes)
  const back = inner.changes.invertedDesc
  const outerPosition = (position: number) => {
    const piece = inserted.find(({from, to}) => position >= from && position <= to && from < to)
    if (!piece) return changeSet.mapPos(body.parent(back.mapPos(position)), 1)
    const before = piece.text.slice(0, position - piece.from)
    return piece.outer + before.length + (before.split("\n").length - 1) * prefix.length
  }
  const {ranges, mainIndex} = inner.newSelection
  dispatch(
    state.update({
      changes: changeSet,
      selection: EditorSelection.create(
        ranges.map(({anchor, head}) => EditorSelection.range(outerPosition(anchor), outerPosition(head))),
        mainIndex,
      ),
      scrollIntoView: true,
      annotations: isolateHistory.of("after"),
      userEvent: inner.annotation(Transaction.userEvent) ?? (inner.docChanged ? "input" : "select"),
    }),
  )
}

/** Enter in a fenced block: the code's language decides how the new line is indented. */
export function codeBlockEnter(target: CommandTarget, context: CodeContext): boolean {
  const isLarge = context.to - context.bodyFrom > largeBody
  // Without a prefix the document's own tree, which is there already, gives the same indentation.
  const needsCopy = context.prefix && !isLarge && target.state.selection.ranges.length === 1
  return needsCopy ? runInCodeBlock(target, context, insertNewlineAndIndent) : insertNewlineAndIndent(target)
}
