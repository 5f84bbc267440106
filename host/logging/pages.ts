import type {LogLevel, LogRecord} from "../../packages/core/channels/logging"
import type {ShellWindow} from "../../shell"
import {isEventName, type LogStore} from "./store"

const recordsPerSecond = 100
const longestTrail = 30
const levels: ReadonlySet<unknown> = new Set<LogLevel>(["debug", "info", "warn", "error"])

interface PageLog {
  processId?: number
  /** The last events, which tell what a page did before it died. */
  trail: {event: string; time: number}[]
  windowStart: number
  count: number
}

/** Takes records from the windows' pages, and tells what became of the pages. */
export class PageLogs {
  private readonly logs = new WeakMap<ShellWindow, PageLog>()

  constructor(
    private readonly store: LogStore,
    private readonly keepsDebug: boolean,
  ) {}

  /** Accepts a page's record unless it is malformed or one of too many. */
  record(window: ShellWindow, record: unknown) {
    if (typeof record !== "object" || record === null) return
    const log = this.logOf(window)
    const {processId} = log
    if (!this.isWithinLimit(window, log)) return
    const {level, event, details} = record as LogRecord
    if (!levels.has(level) || !isEventName(event)) return
    if (level === "debug" && !this.keepsDebug) return
    log.trail.push({event, time: Date.now()})
    if (log.trail.length > longestTrail) log.trail.shift()
    const known = {...details, ...(processId !== undefined && {processId})}
    this.store.record(level, event, known, "renderer", window.id)
  }

  /** Learns which process runs the window's page, and logs when the page hangs or dies. */
  watch(window: ShellWindow) {
    const windowId = window.id
    window.onPageLoaded(async () => {
      this.logOf(window).processId = await window.processId()
    })
    window.onUnresponsive(() => this.store.record("error", "window.unresponsive", {windowId}))
    window.onResponsive(() => this.store.record("info", "window.responsive", {windowId}))
    window.onPageGone(({reason, exitCode}) => {
      for (const {event, time} of this.logs.get(window)?.trail ?? []) {
        const details = {stage: event, durationMs: Date.now() - time}
        this.store.record("info", "crash.breadcrumb", details, "main", windowId)
      }
      this.store.record("error", "renderer.process.gone", {reason, exitCode}, "main", windowId)
      void this.store.flush()
    })
  }

  private logOf(window: ShellWindow) {
    let log = this.logs.get(window)
    if (!log) this.logs.set(window, (log = {trail: [], windowStart: 0, count: 0}))
    return log
  }

  private isWithinLimit(window: ShellWindow, log: PageLog) {
    const now = Date.now()
    if (now - log.windowStart > 1000) {
      log.windowStart = now
      log.count = 0
    }
    log.count++
    if (log.count === recordsPerSecond + 1)
      this.store.record("warn", "logging.renderer.rate_limited", {windowId: window.id})
    return log.count <= recordsPerSecond
  }
}
