import type {ChangeBatch} from "../../../packages/core"
import {publishPluginOutline} from "../../../packages/plugin-core"
import {BACKGROUND_THRESHOLD, DocumentAnalysisClient} from "../analysis/analysis-client"
import {parseHeadingOutline} from "../analysis/heading-outline"
import type {ViewContext} from "./view-context"

/** Milliseconds without typing before the outline of a short text is made anew. */
const PAUSE = 200

/** Tells the window of the headings while the document is shown as source; the page's editor tells its own. */
export function createSourceOutline({state}: ViewContext) {
  let timer: ReturnType<typeof setTimeout> | undefined

  const shown = () => (state.mode === "source" && !state.isLarge ? state.document : undefined)

  const analysis = new DocumentAnalysisClient((path, {outline}) => {
    if (shown()?.path === path) publishPluginOutline({filePath: path, nodes: outline})
  })

  function publish() {
    const document = shown()
    if (document) publishPluginOutline({filePath: document.path, nodes: parseHeadingOutline(document.text)})
  }

  return {
    /** @param changes what was typed since the last call; without them, the text may be any other */
    update(changes?: ChangeBatch[]) {
      clearTimeout(timer)
      const document = shown()
      if (!document) return
      if (document.text.length > BACKGROUND_THRESHOLD) analysis.update(document.path, document.text, changes)
      else timer = setTimeout(publish, changes ? PAUSE : 0)
    },
    dispose() {
      clearTimeout(timer)
      analysis.destroy()
    },
  }
}
