import {loggingApi} from "../clients/logging"
import {logRendererError} from "./operations"

const SUMMARY_INTERVAL = 30_000
/** In milliseconds: a task or a delay above it is worth a warning. */
const LONG_TASK = 200
const LONG_DRIFT = 500

let isInstalled = false

const isVisible = () => document.visibilityState === "visible"

function watchErrors() {
  // In the capture phase, since elements that fail to load raise events that don't bubble.
  window.addEventListener(
    "error",
    event => {
      // The browser tells of a size one frame later than it could. Nothing has failed.
      if (event.message?.startsWith("ResizeObserver loop")) return event.stopImmediatePropagation()
      if (event.error) logRendererError("renderer.script.failed", event.error)
      else loggingApi.record("error", "renderer.resource.failed", {errorType: "ResourceLoadFailure"})
    },
    true,
  )
  window.addEventListener("unhandledrejection", event =>
    logRendererError("renderer.promise.unhandled", event.reason),
  )
}

function watchLongTasks() {
  let count = 0
  let longest = 0
  let observer: PerformanceObserver | undefined
  if (PerformanceObserver.supportedEntryTypes.includes("longtask")) {
    observer = new PerformanceObserver(list => {
      if (!isVisible()) return
      for (const {duration} of list.getEntries()) {
        count++
        longest = Math.max(longest, duration)
      }
    })
    observer.observe({type: "longtask", buffered: false})
  }

  let lastTick = performance.now()
  const timer = setInterval(() => {
    const now = performance.now()
    const drift = Math.max(0, now - lastTick - SUMMARY_INTERVAL)
    lastTick = now
    if (isVisible())
      loggingApi.record(
        longest > LONG_TASK || drift > LONG_DRIFT ? "warn" : "info",
        "performance.renderer.summary",
        {count, maxMs: Math.round(longest), durationMs: Math.round(drift)},
      )
    count = 0
    longest = 0
  }, SUMMARY_INTERVAL)

  window.addEventListener(
    "pagehide",
    () => {
      clearInterval(timer)
      observer?.disconnect()
    },
    {once: true},
  )
}

/** Reports script errors, failed resources and long tasks to the diagnostic log; once a page. */
export function installRendererDiagnostics() {
  if (isInstalled) return
  isInstalled = true
  watchErrors()
  watchLongTasks()
}
