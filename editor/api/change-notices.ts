import type {Transaction} from "@codemirror/state"
import type {ChangeCallback, ChangeNotice, ChangeSetCallback, EditorOptions} from "../options"
import {type RawText, rawChanges, rawTextField} from "../syntax/raw-text"
import type {PendingWork} from "./pending-work"

/** Longer texts are reported as a whole at most once in this many milliseconds. */
const reportInterval = 350

interface QueuedNotice {
  callback: ChangeCallback
  text: RawText
  notice: ChangeNotice
}

export interface NoticeContext {
  readonly documentId: string
  /** Whether whole-text notices may wait a little. */
  canDelay(text: RawText): boolean
  readonly isComposing: boolean
}

/** Tells the application of every edit: as change sets, or as the whole text. */
export class ChangeNotices {
  private version = 0
  private queued?: QueuedNotice
  private timer?: ReturnType<typeof setTimeout>
  private onChange?: ChangeCallback
  private onChangeSet?: ChangeSetCallback

  constructor(
    private readonly context: NoticeContext,
    /** Where the promises go that callbacks answer. */
    private readonly callbacks: PendingWork,
    private readonly onFailure: (error: unknown) => void,
    options: Pick<EditorOptions, "onChange" | "onChangeSet">,
  ) {
    this.onChange = options.onChange
    this.onChangeSet = options.onChangeSet
  }

  get isQueued() {
    return this.queued !== undefined
  }

  setOnChange(callback?: ChangeCallback) {
    this.flush()
    this.onChange = callback
  }

  setOnChangeSet(callback?: ChangeSetCallback) {
    this.flush()
    this.onChangeSet = callback
  }

  /** Counts the notices of another document from 1. */
  restart() {
    this.version = 0
  }

  report(transactions: readonly Transaction[]) {
    const last = transactions.at(-1)
    if (!last) return
    const {onChange, onChangeSet} = this
    if (onChangeSet) this.call(() => onChangeSet(transactions.map(rawChanges), this.nextNotice()))
    else if (onChange) this.queue(onChange, last.state.field(rawTextField))
  }

  /** Delivers a waiting notice now. */
  flush() {
    clearTimeout(this.timer)
    this.timer = undefined
    const {queued} = this
    if (!queued) return
    this.queued = undefined
    this.call(() => queued.callback(queued.text.raw, queued.notice))
  }

  private nextNotice(): ChangeNotice {
    return {documentId: this.context.documentId, version: ++this.version, source: "edit"}
  }

  private queue(callback: ChangeCallback, text: RawText) {
    this.queued = {callback, text, notice: this.nextNotice()}
    if (!this.context.canDelay(text)) this.flush()
    else
      this.timer ??= setTimeout(() => {
        this.timer = undefined
        if (!this.context.isComposing) this.flush()
      }, reportInterval)
  }

  /** A failing callback must not break editing: its failure waits until the document is handed over. */
  private call(callback: () => unknown) {
    try {
      const answer = callback()
      if (answer) this.callbacks.track(Promise.resolve(answer))
    } catch (error) {
      this.onFailure(error)
    }
  }
}
