import {
  ChangeSet,
  type EditorState,
  type Line,
  type StateCommand,
  type Transaction,
  type TransactionSpec,
} from "@codemirror/state"
import {parsedAtCaret} from "./keys/parsed-text"
import {arranged} from "./replace/arranged"

/** Several edits, each made on what the one before has left, as one. */
export class Steps {
  changes: ChangeSet
  private isParsed = true

  constructor(private latest: EditorState) {
    this.changes = ChangeSet.empty(latest.doc.length)
  }

  /** What the edits have left so far, read around the caret: that takes a while where much was pasted. */
  get state(): EditorState {
    if (!this.isParsed) this.latest = parsedAtCaret(this.latest)
    this.isParsed = true
    return this.latest
  }

  /** The line with the caret. */
  get line(): Line {
    return this.latest.doc.lineAt(this.latest.selection.main.head)
  }

  apply(spec: TransactionSpec) {
    this.add(this.latest.update(spec, {filter: false}))
  }

  run(command: StateCommand) {
    command({state: this.state, dispatch: transaction => this.add(transaction)})
  }

  /** Takes in an edit that was made of what the steps before have left. */
  add(transaction: Transaction) {
    this.changes = this.changes.compose(transaction.changes)
    this.latest = transaction.state
    this.isParsed &&= !transaction.docChanged
  }

  get spec(): TransactionSpec {
    const {changes, latest} = this
    return {changes, selection: latest.selection, scrollIntoView: true, annotations: arranged.of(true)}
  }
}
