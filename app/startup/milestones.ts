import {getPageParameter, loggingApi} from "../services"

const enteredAt = performance.now()

/** When the host began to open this window, in milliseconds since the epoch. */
function hostStart(): number | undefined {
  const value = Number(getPageParameter("startup-started-at") ?? Number.NaN)
  return Number.isFinite(value) && value > 0 ? value : undefined
}

/** Records how far the start of the window is. */
export function markStartupMilestone(stage: string) {
  const durationMs = Math.round(performance.now() - enteredAt)
  loggingApi.record("info", "startup.renderer.milestone", {stage, durationMs})
  const startedAt = hostStart()
  const total = startedAt === undefined ? "" : `${Math.round(Date.now() - startedAt)} ms total, `
  console.log(`[startup] ${stage}: ${total}${durationMs} ms renderer`)
}
