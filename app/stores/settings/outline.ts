/*
 * Holds the outline's numbering switch as a ref that is tied directly to its key in the settings.
 */
import {defineStore} from "pinia"
import {refOf, storedIn} from "../stored-values"
import {settings} from "./settings-table"

export const useOutlineStore = defineStore("outline-setting", () => {
  const showAutoNumber = refOf(settings["outline.showAutoNumber"])
  return {showAutoNumber, ...storedIn(settings, {"outline.showAutoNumber": showAutoNumber})}
})
