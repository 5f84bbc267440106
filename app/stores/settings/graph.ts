import {defineStore} from "pinia"
import {ref} from "vue"
import type {JsonStateFile} from "../files"
import {WorkspaceResult} from "../results"

/** The forces that lay the link graph out. */
export const GRAPH_FORCE_PARAMS = [
  {key: "center", min: 0, max: 1, step: 0.01, initial: 0.52, decimals: 2},
  {key: "repulsion", min: 0, max: 20, step: 0.1, initial: 10, decimals: 2},
  {key: "attraction", min: 0, max: 1, step: 0.01, initial: 1, decimals: 2},
  {key: "linkLength", min: 20, max: 500, step: 1, initial: 250, decimals: 0},
] as const

export type GraphForce = (typeof GRAPH_FORCE_PARAMS)[number]["key"]
export type GraphForces = Record<GraphForce, number>

/** Makes complete forces of anything, each within its bounds and on its steps. */
export function normalizeGraphForces(value?: unknown): GraphForces {
  const stored = Object(value)
  const entries = GRAPH_FORCE_PARAMS.map(({key, min, max, step, initial, decimals}) => {
    const force = Number.isFinite(stored[key]) ? stored[key] : initial
    const clamped = Math.min(max, Math.max(min, force))
    return [key, Number((Math.round(clamped / step) * step).toFixed(decimals))]
  })
  return Object.fromEntries(entries)
}

export const useGraphStore = defineStore("graph-setting", () => {
  const forces = ref(normalizeGraphForces())

  const setForce = (key: GraphForce, value: number) => {
    forces.value = normalizeGraphForces({...forces.value, [key]: value})
  }
  const reset = () => {
    forces.value = normalizeGraphForces()
  }
  const dump = () => ({...forces.value})

  async function saveState(file: JsonStateFile) {
    file.set("graph.forces", forces.value)
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    forces.value = normalizeGraphForces(file.get<unknown>("graph.forces", undefined))
    return WorkspaceResult.SUCCESS
  }

  return {forces, setForce, reset, dump, saveState, loadState}
})
