import {randomUUID} from "node:crypto"
import {closeCancelled, failure} from "../../packages/core"
import type {PreparationReason} from "../../packages/core/channels/documents"
import * as documents from "../../packages/core/channels/documents"
import type {ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import type {DocumentService} from "./service"

const timeLimit = 30_000

/** The window goes away after these. */
const finalReasons: ReadonlySet<PreparationReason> = new Set(["close", "quit", "update"])

interface Pending {
  windowId: number
  timer: NodeJS.Timeout
  settle(error?: Error): void
}

const pageLeft = new Error("The page went away during preparation")

/** Asks pages to hand over their pending input, and waits for their answers: one preparation a window. */
export class Preparations {
  private readonly pending = new Map<string, Pending>()
  private readonly running = new Map<number, Promise<void>>()
  private readonly readyPages = new Set<number>()
  private readonly lostPages = new Set<number>()

  /** @param resolveWithoutPage asks the user about the documents of a window whose page cannot */
  constructor(
    private readonly ipc: Ipc,
    private readonly service: DocumentService,
    private readonly resolveWithoutPage: (window: ShellWindow) => Promise<boolean>,
  ) {}

  /** Follows the window's pages: each new one starts without open documents. */
  watch(window: ShellWindow) {
    const {id} = window
    window.onPageGone(() => {
      this.lostPages.add(id)
      this.leavePage(id)
    })
    window.onPageLeft(() => this.leavePage(id))
    window.onPageLoaded(() => this.lostPages.delete(id))
  }

  /** Answers whether this is the page's first report. */
  reportReady({id}: ShellWindow) {
    const isFirst = !this.readyPages.has(id)
    this.readyPages.add(id)
    return isFirst
  }

  isRunning({id}: ShellWindow) {
    return this.running.has(id)
  }

  request(window: ShellWindow, reason: PreparationReason, finalizesWindow = finalReasons.has(reason)) {
    const {id} = window
    const running = this.running.get(id)
    if (running) return running
    const hasWork = this.service.list(id).length > 0 || (finalizesWindow && this.readyPages.has(id))
    if (!hasWork) return Promise.resolve()
    const preparation = this.prepare(window, reason, finalizesWindow).finally(() => this.running.delete(id))
    this.running.set(id, preparation)
    return preparation
  }

  /**
   * The page's answer: done, or the failure. Answers false when the page has prepared for something
   * that was given up meanwhile, and waits in vain.
   */
  answer({id}: ShellWindow, preparationId: string, error?: Error): boolean {
    const pending = this.pendingOf(id, preparationId)
    pending?.settle(error)
    return pending !== undefined || error !== undefined || this.running.has(id)
  }

  /** The user is deciding, which takes as long as it takes. Answers false for an unknown preparation. */
  awaitDecision({id}: ShellWindow, preparationId: string) {
    const pending = this.pendingOf(id, preparationId)
    clearTimeout(pending?.timer)
    return pending !== undefined
  }

  /** Ends the window's preparations as cancelled by the user. */
  cancel(windowId: number) {
    this.settleAll(windowId, closeCancelled())
  }

  forget(windowId: number) {
    this.readyPages.delete(windowId)
    this.lostPages.delete(windowId)
    this.settleAll(windowId, new Error("Window disappeared during preparation"))
  }

  private async prepare(window: ShellWindow, reason: PreparationReason, finalizesWindow: boolean) {
    if (window.content === "page" && !this.lostPages.has(window.id)) {
      try {
        return await this.askPage(window, reason, finalizesWindow)
      } catch (error) {
        if (error !== pageLeft || window.isDestroyed) throw error
      }
    }
    // The host has every edit that reached it; only the user can say what becomes of them.
    if (finalizesWindow && !(await this.resolveWithoutPage(window))) throw closeCancelled()
  }

  private askPage(window: ShellWindow, reason: PreparationReason, finalizesWindow: boolean) {
    return new Promise<void>((resolve, reject) => {
      const id = randomUUID()
      const settle = (error?: Error) => {
        clearTimeout(timer)
        this.pending.delete(id)
        if (error) reject(error)
        else resolve()
      }
      const timer = setTimeout(() => settle(failure("editorSilent")), timeLimit)
      this.pending.set(id, {windowId: window.id, timer, settle})
      this.ipc.send(window, documents.prepare, {id, reason, finalizesWindow})
    })
  }

  private pendingOf(windowId: number, preparationId: string) {
    const pending = this.pending.get(preparationId)
    return pending?.windowId === windowId ? pending : undefined
  }

  private settleAll(windowId: number, error: Error) {
    for (const pending of [...this.pending.values()]) if (pending.windowId === windowId) pending.settle(error)
  }

  private leavePage(windowId: number) {
    this.readyPages.delete(windowId)
    this.service.forgetPage(windowId)
    // What a page was preparing ends with it. What the host asks the user in its stead goes on.
    const isPagesOwn = [...this.pending.values()].some(pending => pending.windowId === windowId)
    if (isPagesOwn || !this.running.has(windowId)) this.service.freeze(windowId, false)
    this.settleAll(windowId, pageLeft)
  }
}
