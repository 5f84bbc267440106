import {isRecord} from "../../../packages/core"
import {isNumber} from "../../services/state-files"

/** The forces that lay the link graph out. */
export const GRAPH_FORCE_PARAMS = [
  {key: "center", min: 0, max: 1, step: 0.01, initial: 0.52, decimals: 2},
  {key: "repulsion", min: 0, max: 20, step: 0.1, initial: 10, decimals: 2},
  {key: "attraction", min: 0, max: 1, step: 0.01, initial: 1, decimals: 2},
  {key: "linkLength", min: 20, max: 500, step: 1, initial: 250, decimals: 0},
] as const

export type GraphForce = (typeof GRAPH_FORCE_PARAMS)[number]["key"]
type GraphForces = Record<GraphForce, number>

/** Makes complete forces of anything, each within its bounds and on its steps. */
export function normalizeGraphForces(value?: unknown): GraphForces {
  const stored = isRecord(value) ? value : {}
  const entries = GRAPH_FORCE_PARAMS.map(({key, min, max, step, initial, decimals}) => {
    const force = stored[key]
    const clamped = Math.min(max, Math.max(min, isNumber(force) ? force : initial))
    return [key, Number((Math.round(clamped / step) * step).toFixed(decimals))]
  })
  return Object.fromEntries(entries)
}
