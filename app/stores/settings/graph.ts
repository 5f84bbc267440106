/*
 * Keeps the forces of the graph and normalizes the complete set at each change, so that a single
 * new value also ends within its bounds and on its step.
 */
import {defineStore} from "pinia"
import {refOf, storedIn} from "../stored-values"
import {type GraphForce, normalizeGraphForces} from "./graph-forces"
import {settings} from "./settings-table"

export const useGraphStore = defineStore("graph-setting", () => {
  const forces = refOf(settings["graph.forces"])

  const setForce = (key: GraphForce, value: number) => {
    forces.value = normalizeGraphForces({...forces.value, [key]: value})
  }
  // Normalizing nothing yields the initial forces.
  const reset = () => {
    forces.value = normalizeGraphForces()
  }
  const dump = () => ({...forces.value})

  return {forces, setForce, reset, dump, ...storedIn(settings, {"graph.forces": forces})}
})
