import {childPath, toFilePath, toForwardSlashes} from "../../../packages/core"
import type {SearchRequest} from "../../../packages/core/channels/search"
import type {ResultStream} from "./result-stream"
import type {RipgrepOptions, runRipgrep} from "./ripgrep"

/** One search, as its parts need it. */
export interface SearchTask {
  query: SearchRequest
  /** Real path of the folder. */
  root: string
  results: ResultStream
  /** Aborted when nobody needs more results. */
  signal: AbortSignal
  /** Runs the search program, by default in the folder. */
  ripgrep(
    options: Pick<RipgrepOptions, "args"> & Partial<RipgrepOptions>,
    onPiece: Parameters<typeof runRipgrep>[1],
  ): ReturnType<typeof runRipgrep>
}

/** The path as the windows write it: below the folder that they asked for. */
export const pathInFolder = ({query}: SearchTask, relativePath: string) =>
  childPath(toFilePath(query.root), relativePath)

/** What the search program calls "./notes/a.md", with the system's separators. */
export const withoutDot = (path: string) => toForwardSlashes(path).replace(/^\.\//, "")
