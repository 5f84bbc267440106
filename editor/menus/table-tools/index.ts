import {tableExtension} from "../../visual"

/** Shows tools above a table while the focus is in it. They load when the first table gets it. */
export const tableTools = tableExtension.of(table => {
  if (table.isReadOnly) return
  const load = async () => {
    stop()
    try {
      const {addTableTools} = await import("./tool-bar")
      if (!table.signal.aborted) addTableTools(table)
    } catch {
      // The next focus tries again.
      start()
    }
  }
  const start = () => table.dom.addEventListener("focusin", load, {signal: table.signal})
  const stop = () => table.dom.removeEventListener("focusin", load)
  start()
})
