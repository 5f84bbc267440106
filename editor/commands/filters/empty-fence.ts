import {type EditorState as State, Transaction} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {codeContextAt, isComposing, isEmptyClosedFence} from "../../syntax"
import {compositionStartField, setCompositionStart} from "./composition-start"
import {visualFilter} from "./visual-filter"

/** Puts text typed into an empty block of code on a line of its own, above the closing fence. */
export const emptyFenceTypingFilter = visualFilter(
  transaction => {
    const {startState, changes} = transaction
    if (!transaction.docChanged || !transaction.isUserEvent("input")) return transaction
    const code = codeContextAt(startState)
    if (!isEmptyClosedFence(startState, code)) return transaction
    let end: number | undefined
    changes.iterChanges((fromA, toA, _fromB, toB, text) => {
      if (fromA === code.from && toA === code.from && text.length) end = toB
    })
    if (end === undefined) return transaction
    return [
      transaction,
      {
        changes: {from: end, insert: `\n${code.prefix}`},
        selection: transaction.newSelection,
        sequential: true,
        effects: isComposing(startState) ? setCompositionStart.of(code.from) : [],
      },
    ]
  },
  {whileComposing: true},
)

/** Takes back the line made for a composition that ended without text. */
function removeAddedLine(view: EditorView, state: State, start: number) {
  const {doc} = state
  const code = codeContextAt(state, start)
  const line = doc.lineAt(start)
  if (!code?.fenced || code.from !== code.to || line.text !== code.prefix || line.number === doc.lines)
    return false
  const next = doc.line(line.number + 1)
  if (code.node.to < next.from || code.node.to > next.to) return false
  view.dispatch({
    changes: {from: line.from, to: next.from},
    selection: {anchor: line.from + code.prefix.length},
    effects: setCompositionStart.of(null),
    annotations: Transaction.addToHistory.of(false),
  })
  return true
}

/** Runs once the framework has the composition's final text. */
export function finishFenceComposition(event: CompositionEvent, view: EditorView): false {
  const isEmpty = !event.data
  queueMicrotask(() => {
    const start = view.state.field(compositionStartField, false) ?? null
    if (!view.dom.isConnected || start === null) return
    if (isEmpty && removeAddedLine(view, view.state, start)) return
    view.dispatch({effects: setCompositionStart.of(null)})
  })
  return false
}
