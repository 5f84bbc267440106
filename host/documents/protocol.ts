import {closeCancelled, type DocumentState, failure, hasCode, isDocumentDirty} from "../../packages/core"
import type {PreparationReason} from "../../packages/core/channels/documents"
import * as documents from "../../packages/core/channels/documents"
import type {Shell, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {logErrorEvent} from "../logging"
import {readUserSettings} from "../user-settings"
import {type Ask, createAsk} from "./ask"
import {Preparations} from "./preparations"
import type {DocumentService} from "./service"
import {UnsavedDocuments} from "./unsaved"

/** The host as the owner of drafts; windows have positive numbers. */
const hostId = -1

export interface ProtocolOptions {
  shell: Pick<Shell, "app" | "dialogs" | "windows">
  ipc: Ipc
  documentService: DocumentService
  /** Shows a window to the user, wherever it is hidden. */
  bringUp(window: ShellWindow): void
  /** The last step before the application quits. */
  beforeQuit(): Promise<void>
}

/**
 * Sees to it that no window closes, and the application doesn't quit, while a page holds edits that the host
 * lacks or the user has not decided about unsaved text.
 *
 * A window's documents are editable, then frozen while an operation is prepared, then sealed until the
 * window is gone. Whatever fails or is cancelled on the way makes them editable again.
 */
export class DocumentProtocol {
  private readonly shell: ProtocolOptions["shell"]
  private readonly ipc: Ipc
  private readonly service: DocumentService
  private readonly ask: Ask
  private readonly unsaved: UnsavedDocuments
  readonly preparations: Preparations

  private readonly guarded = new Set<ShellWindow>()
  /** Windows whose next close passes. */
  private readonly mayClose = new Set<ShellWindow>()
  private readonly closing = new Set<ShellWindow>()
  private quitState: "running" | "preparing" | "allowed" = "running"

  constructor(private readonly options: ProtocolOptions) {
    this.shell = options.shell
    this.ipc = options.ipc
    this.service = options.documentService
    this.ask = createAsk(this.shell.dialogs)
    this.unsaved = new UnsavedDocuments(this.service, this.shell.dialogs, this.ask)
    this.preparations = new Preparations(this.ipc, this.service, async window => {
      await this.saveAbandoned()
      this.showForDecision(window, false)
      return this.unsaved.resolve({id: window.id, window})
    })
  }

  // ------------------------------------------------------------------------------------ one window's documents

  /** Has the window's page hand over its pending input; for "close", "quit" and "update" also the user's decisions. */
  requestDocumentPreparation(window: ShellWindow, reason: PreparationReason, finalizesWindow?: boolean) {
    return this.preparations.request(window, reason, finalizesWindow)
  }

  /** Takes over what is typed in the window's page, and lets it go on. */
  async takeInput(window: ShellWindow) {
    await this.requestDocumentPreparation(window, "sync", false)
    this.endOperation(window)
  }

  /**
   * Asks the user about the window's unsaved documents. After true they stay frozen until `resumeDocuments`,
   * except for reasons that change nothing about the files.
   */
  async resolveUnsavedDocuments(
    window: ShellWindow,
    reason: PreparationReason,
    autoSave: boolean,
    paths?: string[],
  ): Promise<boolean> {
    let isResolved = false
    try {
      isResolved = await this.unsaved.resolve({id: window.id, window}, {autoSave, paths})
    } finally {
      if (!isResolved || reason === "detach" || reason === "mode") this.endOperation(window)
    }
    return isResolved
  }

  /** Lets the window edit again after an operation of its own, unless it is being prepared for another one. */
  endOperation(window: ShellWindow) {
    if (!this.preparations.isRunning(window)) this.resumeDocuments(window)
  }

  /** Ends the window's preparations and lets it edit again. */
  resumeDocuments(window: ShellWindow) {
    this.preparations.cancel(window.id)
    this.service.freeze(window.id, false)
    this.ipc.send(window, documents.resume)
  }

  forgetWindowDocuments(windowId: number) {
    this.service.disconnect(windowId)
    this.preparations.forget(windowId)
  }

  /** A page that is gone saves nothing any more: the host does, unless the user saves by hand. */
  private async saveAbandoned() {
    const {autoSave} = await readUserSettings(this.shell.app.folders.userData)
    if (autoSave) await this.service.saveAbandoned()
  }

  writableDocuments({id}: ShellWindow): DocumentState[] {
    return this.service.list(id).filter(({writerId}) => writerId === id)
  }

  async discardWindowChanges(window: ShellWindow) {
    this.service.freeze(window.id, true)
    for (const {documentId, revision, persistedRevision, resourceState} of this.writableDocuments(window))
      if (revision !== persistedRevision || resourceState !== "present")
        await this.service.discard(documentId, window.id)
  }

  /** The user must decide: a window with unsaved documents shows itself. */
  showForDecision(window: ShellWindow, always: boolean) {
    if (always || this.writableDocuments(window).some(isDocumentDirty)) this.options.bringUp(window)
  }

  /**
   * Runs an operation on a folder while the other windows that write documents in it hold still.
   * @param requestingWindowId is not asked; -1 for none
   */
  async prepareOtherWriters<Result>(
    folder: string,
    requestingWindowId: number,
    operation: () => Promise<Result>,
    {silent = false, paths}: {silent?: boolean; paths?: string[]} = {},
  ): Promise<Result> {
    const inFolder = await this.service.within([folder])
    const concerned = inFolder.filter(await this.service.testWithin(paths))
    return this.whileHeld(concerned, requestingWindowId, operation, async window => {
      await this.requestDocumentPreparation(window, silent ? "sync" : "close", false)
      if (silent) this.service.freeze(window.id, true)
      else if (!(await this.resolveUnsavedDocuments(window, "close", false, paths ?? [folder])))
        throw closeCancelled()
    })
  }

  /**
   * Moves or deletes a file or folder when other windows have nothing unsaved there any more. What can't be saved
   * without asking is asked about at the window that wants the change.
   */
  async settleOtherWriters<Result>(
    path: string,
    requesting: ShellWindow,
    operation: () => Promise<Result>,
  ): Promise<Result> {
    await this.settleDrafts(requesting, [path])
    const concerned = await this.service.within([path])
    return this.whileHeld(concerned, requesting.id, operation, async window => {
      await this.requestDocumentPreparation(window, "sync", false)
      const {autoSave} = await readUserSettings(this.shell.app.folders.userData)
      if (!(await this.unsaved.resolve({id: window.id, window: requesting}, {autoSave, paths: [path]})))
        throw closeCancelled()
    })
  }

  /** Runs an operation while the windows that write the documents, but for the asking one, are held. */
  private async whileHeld<Result>(
    documents: DocumentState[],
    requestingWindowId: number,
    operation: () => Promise<Result>,
    hold: (window: ShellWindow) => Promise<void>,
  ): Promise<Result> {
    const writerIds = new Set(documents.map(({writerId}) => writerId))
    const held: ShellWindow[] = []
    try {
      for (const id of writerIds) {
        if (id === null || id === requestingWindowId) continue
        const window = this.shell.windows.all().find(one => one.id === id)
        if (!window || window.isDestroyed) throw new Error("An open repository editor is unavailable")
        if (this.writableDocuments(window).some(({frozen}) => frozen)) throw failure("otherWindowPrepares")
        held.push(window)
        await hold(window)
      }
      return await operation()
    } finally {
      for (const window of held) this.resumeDocuments(window)
    }
  }

  // ------------------------------------------------------------------------------------ closing

  /** From now on the window closes only after its documents are settled. */
  guardWindowClose(window: ShellWindow) {
    this.guarded.add(window)
    this.preparations.watch(window)
    window.onPageLeft(() => {
      this.saveAbandoned().catch(error => logErrorEvent("documents.abandoned.failed", error))
    })
    window.onCloseRequested(event => {
      if (this.quitState === "allowed" || this.mayClose.delete(window)) return
      event.preventDefault()
      if (this.quitState === "running" && !this.closing.has(window)) void this.closeWindow(window)
    })
    window.onClosed(() => {
      this.guarded.delete(window)
      this.mayClose.delete(window)
      this.forgetWindowDocuments(window.id)
    })
  }

  private async closeWindow(window: ShellWindow) {
    const pass = () => {
      this.service.seal(window.id)
      this.mayClose.add(window)
      window.close()
    }
    this.closing.add(window)
    try {
      await this.attempt({
        prepare: () => this.requestDocumentPreparation(window, "close"),
        pass,
        giveUp: () => this.giveBack([window]),
        discard: () => this.discardWindowChanges(window),
        isPointless: () => window.isDestroyed,
        askAbout: error =>
          this.ask(
            ({operationFailed, closeDetail, tryAgain, closeWithoutSaving, cancel}) => ({
              kind: "error",
              title: operationFailed,
              message: error,
              detail: closeDetail,
              buttons: {retry: tryAgain, discard: closeWithoutSaving, cancel},
            }),
            window,
          ),
      })
    } finally {
      this.closing.delete(window)
    }
  }

  // ------------------------------------------------------------------------------------ quitting

  /** From now on the application quits only after the documents of every window are settled. */
  guardQuit() {
    this.shell.app.onQuitRequested(event => {
      if (this.quitState === "allowed") return
      event.preventDefault()
      if (this.quitState === "running") void this.quit()
    })
  }

  private async quit() {
    const windows = () => [...this.guarded]
    const pass = async () => {
      for (const window of windows()) this.service.seal(window.id)
      await this.options.beforeQuit()
      this.quitState = "allowed"
      this.shell.app.quit()
    }
    this.quitState = "preparing"
    try {
      await this.attempt({
        prepare: async () => {
          await Promise.all(windows().map(window => this.requestDocumentPreparation(window, "quit")))
          await this.settleDrafts()
        },
        pass,
        giveUp: () => this.giveBack(windows()),
        discard: async () => {
          await this.settleDrafts()
          for (const window of windows()) await this.discardWindowChanges(window)
        },
        isPointless: () => false,
        askAbout: error =>
          this.ask(({operationFailed, quitDetail, tryAgain, quitWithoutSaving, cancel}) => ({
            kind: "error",
            title: operationFailed,
            message: error,
            detail: quitDetail,
            buttons: {retry: tryAgain, discard: quitWithoutSaving, cancel},
          })),
      })
    } finally {
      if (this.quitState === "preparing") this.quitState = "running"
    }
  }

  /**
   * Settles the documents of every window once, takes a last step and quits. When anything fails or the user cancels,
   * all windows go on as before and the failure is thrown.
   * @param prepare what else must be done while the documents wait; answers the last step
   */
  async quitAfter(reason: PreparationReason, prepare: () => Promise<() => Promise<void>>) {
    if (this.quitState !== "running") throw closeCancelled()
    const windows = [...this.guarded]
    this.quitState = "preparing"
    try {
      await Promise.all(windows.map(window => this.requestDocumentPreparation(window, reason)))
      await this.settleDrafts()
      const takeLastStep = await prepare()
      for (const window of windows) this.service.seal(window.id)
      await takeLastStep()
      await this.options.beforeQuit()
      this.quitState = "allowed"
    } catch (error) {
      this.quitState = "running"
      this.giveBack(windows)
      throw error
    }
    this.shell.app.quit()
  }

  /**
   * Asks about text whose window vanished. It stays a draft when the user cancels.
   * @param window where to ask
   * @param paths only about documents at these paths and in these folders
   */
  private async settleDrafts(window?: ShellWindow, paths?: string[]) {
    await this.saveAbandoned()
    const drafts = await this.service.adoptDrafts(hostId, paths)
    if (!drafts.length) return
    try {
      if (!(await this.unsaved.resolve({id: hostId, window}))) throw closeCancelled()
    } finally {
      this.service.disconnect(hostId)
    }
  }

  // ------------------------------------------------------------------------------------ common to both

  private giveBack(windows: ShellWindow[]) {
    for (const window of windows) this.service.unseal(window.id)
    for (const window of windows) if (!window.isDestroyed) this.resumeDocuments(window)
  }

  /** Prepares and passes, until it works or the user gives up. */
  private async attempt(steps: {
    prepare(): Promise<void>
    pass(): void | Promise<void>
    giveUp(): void
    /** Drops what is unsaved, so that the next step passes. */
    discard(): Promise<void>
    isPointless(): boolean
    askAbout(error: unknown): Promise<"retry" | "discard" | "cancel">
  }) {
    let {prepare} = steps
    for (;;) {
      try {
        await prepare()
        await steps.pass()
        return
      } catch (error) {
        steps.giveUp()
        if (steps.isPointless() || hasCode(error, "CANCELLED")) return
        const answer = await steps.askAbout(error)
        if (answer === "cancel" || steps.isPointless()) return
        prepare = answer === "discard" ? steps.discard : steps.prepare
      }
    }
  }
}
