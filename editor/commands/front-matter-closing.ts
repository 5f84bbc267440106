// Front matter whose opening line the user has typed is closed for them as soon as they turn to something else.
import {invertedEffects, isolateHistory} from "@codemirror/commands"
import {
  EditorSelection,
  EditorState,
  type Extension,
  type Transaction,
  type TransactionSpec,
} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {isOpeningLine} from "../markdown/front-matter/range"
import {
  frontMatterClosing,
  isComposing,
  isFrontMatterPending,
  isFrontMatterTyping,
  setFrontMatterTyping,
  setSourceRange,
  visualModeFacet,
} from "../syntax"

/** Whether the editor may write on its own account now. */
const mayClose = (state: EditorState) =>
  state.facet(visualModeFacet) && !state.readOnly && !isComposing(state)

/** Inserts the closing line and shows the front matter as source. */
function closing(state: EditorState): TransactionSpec {
  const {from, insert, end} = frontMatterClosing(state)
  return {
    changes: {from, insert},
    effects: [setFrontMatterTyping.of(false), setSourceRange.of({from: 0, to: end})],
    annotations: isolateHistory.of("full"),
    userEvent: "input.format",
  }
}

/** Closes pending front matter. Answers whether it did. */
function closeFrontMatter(view: EditorView, caretInBody = false): boolean {
  const {state} = view
  if (!mayClose(state) || !isFrontMatterPending(state)) return false
  const caret = caretInBody && {
    selection: EditorSelection.cursor(frontMatterClosing(state).body),
    scrollIntoView: true,
  }
  view.dispatch({...closing(state), ...caret})
  return true
}

/** Enter at the end of an opening first line closes the front matter and goes on inside it. */
export function closeFrontMatterOnEnter(view: EditorView): boolean {
  const {doc, selection} = view.state
  const {from, to, text} = doc.line(1)
  const {empty, head} = selection.main
  const atEnd = selection.ranges.length === 1 && empty && head === to && from < to
  return atEnd && isOpeningLine(text) && closeFrontMatter(view, true)
}

/** Closes pending front matter when the caret leaves the first line or the user leaves the editor. */
export function frontMatterAutoClose(editor: {readonly documentId: string}): Extension {
  const closeWhenCaretLeaves = EditorState.transactionFilter.of(transaction => {
    const {startState, docChanged, selection} = transaction
    if (docChanged || !selection || !isFrontMatterTyping(startState) || !mayClose(startState))
      return transaction
    const {to} = startState.doc.line(1)
    if (selection.ranges.every(range => range.to <= to)) return transaction
    const spec = closing(startState)
    return [
      transaction,
      {...spec, selection: selection.map(startState.changes(spec.changes), 1), sequential: true},
    ]
  })

  /** Waits for what the event itself still changes, then looks whether the user really has left. */
  function closeSoon(_event: Event, view: EditorView) {
    const {state} = view
    const {documentId} = editor
    if (!isFrontMatterTyping(state)) return false
    const stillOnFirstLine = () => view.hasFocus && view.state.selection.main.to <= view.state.doc.line(1).to
    queueMicrotask(() =>
      queueMicrotask(() => {
        const isSame =
          view.dom.isConnected && editor.documentId === documentId && view.state.doc === state.doc
        if (isSame && isFrontMatterTyping(view.state) && !stillOnFirstLine()) closeFrontMatter(view)
      }),
    )
    return false
  }

  return [
    closeWhenCaretLeaves,
    invertedEffects.of((transaction: Transaction) =>
      transaction.effects.some(effect => effect.is(setFrontMatterTyping))
        ? [setFrontMatterTyping.of(isFrontMatterTyping(transaction.startState))]
        : [],
    ),
    EditorView.domEventHandlers({blur: closeSoon, compositionend: closeSoon}),
  ]
}
