/** Links between the files of a workspace. The host reads all notes, and follows what becomes of them. */
import {event, request} from "../channel"
import type {FilePath} from "../file-path"
import type {GraphIndex} from "./graph"

/** A folder with notes, and what decides which of them a link means. */
export interface LinkScope {
  /** The workspace folder; empty when there is none. */
  root: string
  /** Folders in it whose notes go before others of the same name. */
  pathPriorities: readonly string[]
}

/** A link as it stands in a file. */
export interface WrittenLink {
  /** Full path of the file. */
  source: string
  target: string
  syntax: "wiki" | "markdown"
}

/** What a link leads to. */
export interface LinkTarget {
  status: "resolved" | "ambiguous" | "unresolved"
  /** The file's full path with "/" separators. */
  path?: FilePath
  /** What follows the first "#" of the target. */
  fragment?: string
  /** Only for links with a fragment into a note. */
  anchorStatus?: "resolved" | "conflict" | "unresolved"
  /** The notes that a wiki link may mean, relative to the workspace. */
  candidates?: string[]
}

/** A link from one file to another, as one of them shows it. */
export interface LinkOccurrence {
  kind: "wiki" | "markdown"
  /** Full path of the other file. */
  path: FilePath
  /** What to select there, in offsets of what an editor holds: line feeds only, no byte order mark. */
  from: number
  to: number
  /** The line in which the link stands. */
  context: string
}

export interface LinkedFiles {
  incoming: LinkOccurrence[]
  outgoing: LinkOccurrence[]
}

/** Files have changed, appeared or gone. */
export interface LinkChange {
  /** Full paths with "/" separators. */
  paths: string[]
  /** Files have appeared or gone: links may lead elsewhere now. */
  structureChanged: boolean
}

export const resolveLink = request<[scope: LinkScope, link: WrittenLink], LinkTarget>("links/resolve")
/** The links that lead to a file, and those that lead from it to others. */
export const linksOf = request<[scope: LinkScope, path: string], LinkedFiles>("links/of")
/** All files of the workspace and the links between them; wiki links only where they count. */
export const linkGraph = request<[scope: LinkScope, countsWikiLinks: boolean], GraphIndex>("links/graph")
/** Up to 50 files that a link in a file may mean, for what is typed so far. Wiki links lead to notes first of all. */
export const suggestFiles = request<
  [scope: LinkScope, source: string, query: string, isWiki: boolean],
  string[]
>("links/suggest")
export const linksChanged = event<[change: LinkChange]>("links/changed")
