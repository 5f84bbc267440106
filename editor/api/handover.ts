import type {EditorOptions} from "../options"
import {ChangeNotices, type NoticeContext} from "./change-notices"
import {PendingWork} from "./pending-work"

/** What the application hears of the text, and what must be done before it takes the text over. */
export class Handover {
  readonly notices: ChangeNotices
  private failure?: {error: unknown}
  private readonly work: PendingWork

  constructor(context: NoticeContext, options: Pick<EditorOptions, "onChange" | "onChangeSet">) {
    const keepFailure = (error: unknown) => {
      this.failure = {error}
    }
    this.work = new PendingWork(keepFailure)
    this.notices = new ChangeNotices(context, this.work, keepFailure, options)
  }

  /** Whether all notices were delivered and answered. */
  get isSettled() {
    return !this.notices.isQueued && this.work.isEmpty
  }

  /** Has the text wait for work whose result goes into it. */
  track<T>(work: Promise<T>): Promise<T> {
    return this.work.track(work)
  }

  /** Resolves when nothing is under way any more, what begins meanwhile included. */
  async settled() {
    while (!this.work.isEmpty) await this.work.settled()
  }

  /** Throws what has failed since the document was shown. */
  assertSuccess() {
    if (this.failure) throw this.failure.error
  }

  forgetFailure() {
    this.failure = undefined
  }

  /** The document has become another one: what still runs doesn't fail it. */
  startAnew() {
    this.work.startAnew()
  }

  /** Another text shows, which waits for nothing. */
  reset() {
    this.work.forget()
    this.forgetFailure()
  }
}
