import type {SyntaxOptions} from "../../../editor/markdown"
import {applyDocumentChanges, type ChangeBatch} from "../../../packages/core"
import type {OutlineNode} from "../../../packages/plugin-core"
import {readHeadingOutline} from "./heading-outline"
import {type MinimapRow, sampleMinimapRows} from "./minimap-rows"

/** Milliseconds from the first edit of a burst to its answer. */
const PAUSE = 80
const MAX_ROWS = 384

/** A text, or how it differs from the one of the request before. Markdown comes with its syntax. */
export type AnalysisRequest = {version: number; syntax?: SyntaxOptions} & (
  | {text: string}
  | {batches: ChangeBatch[]}
)

export interface Analysis {
  outline: OutlineNode[]
  rows: MinimapRow[]
}

/** The version is that of the last request that is in it, or of the one that failed. */
export type AnalysisResult = {version: number} & (Analysis | {error: string})

/** The worker's side: keeps a text up to date, and answers a moment after it has changed. */
export function createAnalyser(reply: (result: AnalysisResult) => void) {
  /** None until a whole one has come: changes of another text would make nonsense of it. */
  let text: string | undefined
  let version = 0
  let syntax: SyntaxOptions | undefined
  let isDue = false

  function answer() {
    isDue = false
    if (text === undefined) return
    const outline = syntax ? readHeadingOutline(text, syntax) : []
    reply({version, outline, rows: sampleMinimapRows(text, MAX_ROWS)})
  }

  return (request: AnalysisRequest) => {
    try {
      if ("text" in request) text = request.text
      else if (text === undefined) throw new Error("Changes of an unknown text")
      else text = applyDocumentChanges(text, request.batches)
      ;({version, syntax} = request)
      if (!isDue) setTimeout(answer, PAUSE)
      isDue = true
    } catch (error) {
      text = undefined
      reply({version: request.version, error: String(error)})
    }
  }
}
