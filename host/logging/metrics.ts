import {monitorEventLoopDelay} from "node:perf_hooks"
import {logEvent} from "./log"

const interval = 60_000
const toMilliseconds = (nanoseconds: number) => Math.round(nanoseconds / 1e6)

/** Logs once a minute how busy the host was. */
export function logMetrics() {
  const delays = monitorEventLoopDelay({resolution: 20})
  delays.enable()
  let usage = process.cpuUsage()
  setInterval(() => {
    const maxMs = toMilliseconds(delays.max)
    const p95Ms = toMilliseconds(delays.percentile(95))
    logEvent(maxMs > 200 ? "warn" : "info", "performance.main.event_loop", {p95Ms, maxMs})
    delays.reset()

    const {user, system} = process.cpuUsage(usage)
    usage = process.cpuUsage()
    logEvent("info", "performance.process", {
      stage: "host",
      processId: process.pid,
      cpu: Math.round(((user + system) / interval / 10) * 100) / 100,
      memoryMB: Math.round(process.memoryUsage.rss() / 1024 ** 2),
    })
  }, interval).unref()
}
