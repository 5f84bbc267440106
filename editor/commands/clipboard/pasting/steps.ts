import {
  ChangeSet,
  type EditorState,
  type StateCommand,
  type Transaction,
  type TransactionSpec,
} from "@codemirror/state"
import {parsedAtCaret} from "../../keys/parsed-text"
import {arranged} from "../../replace/arranged"

/** Several edits, each made on what the one before has left, as one. */
export class Steps {
  changes: ChangeSet

  constructor(public state: EditorState) {
    this.changes = ChangeSet.empty(state.doc.length)
  }

  apply(spec: TransactionSpec) {
    this.add(this.state.update(spec, {filter: false}))
  }

  run(command: StateCommand) {
    command({state: this.state, dispatch: transaction => this.add(transaction)})
  }

  private add(transaction: Transaction) {
    this.changes = this.changes.compose(transaction.changes)
    this.state = parsedAtCaret(transaction.state)
  }

  get spec(): TransactionSpec {
    const {changes, state} = this
    return {changes, selection: state.selection, scrollIntoView: true, annotations: arranged.of(true)}
  }
}
