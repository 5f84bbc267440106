import {shallowReactive} from "vue"
import type {ChangeBatch} from "../../../packages/core"
import type {OutlineNode} from "../../../packages/plugin-core"
import {BACKGROUND_THRESHOLD, DocumentAnalysisClient} from "./analysis-client"
import {parseHeadingOutline} from "./heading-outline"
import type {MinimapRow} from "./minimap-rows"

/** Milliseconds without typing before a short text is read anew. */
const PAUSE = 200

interface AnalysedDocument {
  path: string
  /** Making it from an editor's lines for each key would cost more than the key. */
  text: string
}

/** What the minimap draws: a short text, or the lines that a worker has chosen from a long one. */
export interface Miniature {
  text: string
  rows: MinimapRow[] | undefined
}

/**
 * Reads the shown document in the background of typing.
 * @param shown the document, while somebody wants to know
 */
export function createDocumentAnalysis(
  shown: () => AnalysedDocument | undefined,
  onOutline?: (path: string, outline: OutlineNode[]) => void,
) {
  const miniature = shallowReactive<Miniature>({text: "", rows: undefined})
  let timer: ReturnType<typeof setTimeout> | undefined

  const client = new DocumentAnalysisClient((path, {outline, rows}) => {
    if (shown()?.path !== path) return
    miniature.rows = rows
    onOutline?.(path, outline)
  })

  function readShort() {
    const document = shown()
    if (!document) return
    Object.assign(miniature, {text: document.text, rows: undefined})
    onOutline?.(document.path, parseHeadingOutline(document.text))
  }

  return {
    miniature,
    /** @param changes what was typed since the last call; without them, the text may be any other */
    update(changes?: ChangeBatch[]) {
      clearTimeout(timer)
      const document = shown()
      if (!document) return
      if (document.text.length <= BACKGROUND_THRESHOLD) timer = setTimeout(readShort, changes ? PAUSE : 0)
      else client.update(document.path, document.text, changes)
    },
    dispose() {
      clearTimeout(timer)
      client.destroy()
    },
  }
}
