/*
 * Logs, once a minute, the event loop's delay and then the load of this process and of those
 * `app.processes` reports. The delay histogram and the last processor reading persist between
 * rounds, so figures cover one interval, not the whole run.
 */
import {monitorEventLoopDelay} from "node:perf_hooks"
import type {Application} from "../../shell"
import {logErrorEvent, logEvent} from "./log"

const interval = 60_000
const mostProcesses = 16

const toMilliseconds = (nanoseconds: number) => Math.round(nanoseconds / 1e6)

/** Logs once a minute how busy the host was and what each process uses. */
export function logMetrics(app: Pick<Application, "processes">) {
  const delays = monitorEventLoopDelay({resolution: 20})
  delays.enable()
  let usage = process.cpuUsage()

  function ownFigures() {
    const {user, system} = process.cpuUsage(usage)
    usage = process.cpuUsage()
    // Microseconds over milliseconds, as percent of one core: 6,000,000 / 10 / 60,000 = 10.
    const cpu = (user + system) / 10 / interval
    return {type: "host", processId: process.pid, cpu, memory: process.memoryUsage.rss()}
  }

  async function logFigures() {
    const maxMs = toMilliseconds(delays.max)
    const p95Ms = toMilliseconds(delays.percentile(95))
    logEvent(maxMs > 200 ? "warn" : "info", "performance.main.event_loop", {p95Ms, maxMs})
    // Without the reset, one long stall would stay the maximum in every later round.
    delays.reset()
    for (const figures of [ownFigures(), ...(await app.processes())].slice(0, mostProcesses))
      logEvent("info", "performance.process", {
        stage: figures.type,
        processId: figures.processId,
        cpu: Math.round(figures.cpu * 100) / 100,
        memoryMB: Math.round(figures.memory / 1024 ** 2),
      })
  }

  // `unref` lets the process end although the timer is pending.
  setInterval(() => {
    logFigures().catch(error => logErrorEvent("performance.process.failed", error))
  }, interval).unref()
}
