/*
 * Runs a literal text search below a root folder and gathers its events into one bounded result.
 * The session's events pass through take and warn, which fill arrays that searchWorkspaceText
 * returns once the session has completed. On the way, paths get "/" separators and are filtered by
 * isVisiblePath, long previews are cut, and positions change from counting from 0 to counting from
 * 1. An abort cancels the session and makes the promise reject.
 */
import type {
  SearchMatch,
  SearchSummary,
  TextMatch,
  TextPosition,
} from "../../../packages/core/channels/search"
import type {searchApi} from "../../services"

export interface TextQuery {
  query: string
  caseSensitive?: boolean
  wholeWord?: boolean
  /** Patterns relative to the root. */
  includes?: string[]
  excludes?: string[]
  limit?: number
}

/** Both count from 1; columns are UTF-16 code units. */
interface Position {
  line: number
  column: number
}

export interface WorkspaceMatch {
  relativePath: string
  start: Position
  end: Position
  preview: string
  source: TextMatch["source"]
  documentId?: string
  revision?: number
}

export interface WorkspaceMatches<Match = WorkspaceMatch> {
  matches: Match[]
  status: SearchSummary["status"]
  /** There are more matches. */
  truncated: boolean
  warnings: string[]
}

const hiddenFolders = [".git", ".folivant", "node_modules"]

/** Whether a path from the search may be shown: it stays in the workspace, outside of the programs' own folders. */
export function isVisiblePath(relativePath: string): boolean {
  // Refuses absolute paths such as "C:/x" or "/etc", and control characters.
  if (/^(?:[a-z]:|[\\/])/i.test(relativePath) || /[\0-\x1F]/.test(relativePath)) return false
  // The folders are refused at any depth, as in "sub/node_modules/x.js". Empty parts fail too, so
  // "a//b" and "a/" aren't visible.
  return relativePath.split("/").every(part => part && !["", ".", "..", ...hiddenFolders].includes(part))
}

const longestPreview = 500

/** The preview, or the part of it around the match. */
function shorten({preview, previewStart}: TextMatch): string {
  if (preview.length <= longestPreview) return preview
  // Keeps up to 120 characters before the match: with previewStart 1000 in a preview of 2000, it
  // returns 880 to 1380. Near the end of the preview the part may be shorter than 500.
  const start = Math.max(0, previewStart - 120)
  return preview.slice(start, start + longestPreview)
}

const positionOf = ({line, character}: TextPosition): Position => ({line: line + 1, column: character + 1})

const matchOf = (match: TextMatch, relativePath: string): WorkspaceMatch => ({
  relativePath,
  start: positionOf(match.range.start),
  end: positionOf(match.range.end),
  preview: shorten(match),
  source: match.source,
  ...(match.source === "document" && {documentId: match.documentId, revision: match.revision}),
})

/** Looks for a text in the workspace's files and unsaved documents. */
export async function searchWorkspaceText(
  client: Pick<typeof searchApi, "searchText">,
  root: string,
  {query, caseSensitive, wholeWord, includes, excludes = [], limit = 50}: TextQuery,
  signal: AbortSignal,
): Promise<WorkspaceMatches> {
  signal.throwIfAborted()
  // The state that the event handler fills has to exist before searchText is called, since a
  // client may send events before that call returns.
  const matches: WorkspaceMatch[] = []
  const warnings: string[] = []
  let truncated = false
  const warn = (message: string) => {
    if (warnings.length < 20) warnings.push(message.slice(0, longestPreview))
  }
  const take = (match: SearchMatch) => {
    const relativePath = match.relativePath.replaceAll("\\", "/")
    // Dropped before counting, so that a hidden match neither takes a place nor sets truncated.
    if (match.kind !== "text" || !isVisiblePath(relativePath)) return
    if (matches.length < limit) matches.push(matchOf(match, relativePath))
    else truncated = true
  }
  // The caller's excludes are extended, never replaced. The file size limit equals the one in
  // readDocument, so larger files, which couldn't be read afterwards, aren't searched.
  const session = client.searchText(
    {
      root,
      pattern: query,
      regex: false,
      caseSensitive,
      wholeWord,
      includes,
      excludes: [...excludes, ...hiddenFolders.map(folder => `**/${folder}/**`)],
      useIgnoreFiles: true,
      maxResults: limit,
      maxFileSize: 2_097_152,
    },
    event => {
      if (signal.aborted) return
      if (event.type === "warning") warn(event.message)
      else if (event.type === "results") event.matches.forEach(take)
    },
  )
  const cancel = () => session.cancel()
  signal.addEventListener("abort", cancel)
  try {
    const {status, limitHit, message} = await session.completion
    // A cancelled session may still complete normally; this keeps partial matches from being
    // returned as a result.
    signal.throwIfAborted()
    if (message) warn(message)
    // Either limit counts: visible matches beyond the limit here, or the session's own.
    return {matches, status, truncated: truncated || limitHit, warnings}
  } finally {
    // Runs on failure and abort too, so a long-lived signal doesn't keep listeners of finished
    // searches.
    signal.removeEventListener("abort", cancel)
    session.dispose()
  }
}
