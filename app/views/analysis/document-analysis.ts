import {shallowReactive} from "vue"
import type {SyntaxOptions} from "../../../editor/markdown"
import type {ChangeBatch} from "../../../packages/core"
import type {OutlineNode} from "../../../packages/plugin-core"
import {BACKGROUND_THRESHOLD, DocumentAnalysisClient} from "./analysis-client"
import {readHeadingOutline} from "./heading-outline"
import type {MinimapRow} from "./minimap-rows"

/** Milliseconds without typing before a short text is read anew. */
const PAUSE = 200
/** Milliseconds in which changes of a long text gather. */
const GATHERING = 100

interface AnalysedDocument {
  path: string
  /** Of the text, which is read after typing only. */
  length: number
  readonly text: string
}

/** What the minimap draws: a short text, or the lines that a worker has chosen from a long one. */
export interface Miniature {
  text: string
  rows: MinimapRow[] | undefined
}

/**
 * Reads the shown document in the background of typing.
 * @param shown the document, while somebody wants to know
 * @param markdown who hears the headings
 */
export function createDocumentAnalysis(
  shown: () => AnalysedDocument | undefined,
  markdown?: {syntax(): SyntaxOptions; onOutline(path: string, outline: OutlineNode[]): void},
) {
  const miniature = shallowReactive<Miniature>({text: "", rows: undefined})
  let timer: ReturnType<typeof setTimeout> | undefined

  const client = new DocumentAnalysisClient((path, {outline, rows}) => {
    if (shown()?.path !== path) return
    miniature.rows = rows
    markdown?.onOutline(path, outline)
  })

  /** What a long text has changed by since the worker was told; undefined when it may be any other. */
  let gathered: ChangeBatch[] | undefined

  function read() {
    timer = undefined
    const document = shown()
    if (!document) return
    const {path} = document
    if (document.length > BACKGROUND_THRESHOLD) {
      client.update(path, () => document.text, markdown?.syntax(), gathered)
      gathered = []
      return
    }
    const {text} = document
    gathered = undefined
    // It would keep the long text of before.
    client.destroy()
    Object.assign(miniature, {text, rows: undefined})
    markdown?.onOutline(path, readHeadingOutline(text, markdown.syntax()))
  }

  function forget() {
    clearTimeout(timer)
    timer = gathered = undefined
    client.destroy()
  }

  return {
    miniature,
    /** @param changes what was typed since the last call; without them, the text may be any other */
    update(changes?: ChangeBatch[]) {
      const document = shown()
      if (!document) return forget()
      if (changes) gathered?.push(...changes)
      else gathered = undefined
      const isLong = document.length > BACKGROUND_THRESHOLD
      if (isLong && timer !== undefined) return
      clearTimeout(timer)
      // Nobody waits for the miniature of a long text, but for the text itself.
      timer = setTimeout(read, isLong ? GATHERING : changes ? PAUSE : 0)
    },
    dispose: forget,
  }
}
