/*
 * Builds the object through which files of a workspace are listed, read and searched by id, on top
 * of sources that the caller supplies. All methods share one WorkspaceFiles, so an id from a
 * listing or a search also works in findDocument and readDocument. The sources are asked anew at
 * each call. Since the window can move on during an await, readDocument, searchWorkspace and
 * assertActiveInside compare the root or active file before and after.
 */
import {extensionOf, folderName, isPathWithin, pathKey} from "../../../packages/core"
import {isVisiblePath, type TextQuery, type WorkspaceMatch, type WorkspaceMatches} from "./search-text"
import {type FileSources, isTextDocument, type KnownFile, WorkspaceFiles} from "./workspace-files"

export interface WorkspaceSources extends FileSources {
  active(): string | undefined
  /** Default: the active file. */
  selected?(): string | undefined
  /** Default: just the active file. */
  opened?(): string[]
  /** The present text, that of an unsaved document included. */
  readText(path: string): Promise<string>
  /** The text that the user is writing; null for any other file. */
  readActive(path: string): Promise<string | null> | string | null
  /** Where a file lies when all links are followed. */
  realPath(path: string): Promise<string>
  stat(path: string): Promise<{size: number}>
  search?(root: string, query: TextQuery, signal: AbortSignal): Promise<WorkspaceMatches>
}

interface Paging {
  query?: string
  offset?: number
  limit?: number
}

/**
 * Both bounds are included. Strings, fractions and NaN fail, because isInteger accepts none of
 * them.
 */
const isCount = (value: unknown, first: number, last = Number.MAX_SAFE_INTEGER) =>
  Number.isInteger(value) && (value as number) >= first && (value as number) <= last

const isGlobList = (value: unknown) =>
  value === undefined ||
  (Array.isArray(value) &&
    value.length <= 20 &&
    value.every(glob => typeof glob === "string" && glob && glob.length <= 200))

/**
 * What assistants and plugins may read of the workspace, in small portions: its files, their texts with what
 * isn't saved yet, and a search. Nothing here writes.
 */
export function createWorkspaceAgentAPI(sources: WorkspaceSources) {
  const files = new WorkspaceFiles(sources)
  const keyOf = (path: string | undefined) => path && pathKey(path)

  /** Describes files by how the window uses them now. */
  function describer() {
    // The window's state is read once per describer, so all files of one answer are described
    // against the same moment.
    const active = keyOf(sources.active())
    // The active file stands in only when there is no selected source. A source that returns
    // undefined means that nothing is selected.
    const selected = sources.selected ? keyOf(sources.selected()) : active
    const opened = new Set((sources.opened?.() ?? [sources.active()]).map(keyOf))
    return ({id, name, path, relativePath}: KnownFile) => {
      const key = keyOf(path)
      return {
        id,
        name,
        relativePath,
        extension: extensionOf(name),
        isText: isTextDocument({name, path}),
        active: key === active,
        selected: key === selected,
        opened: opened.has(key),
      }
    }
  }

  // The query is matched against names, not paths, and ignores case. total counts the matches
  // before the cut, so callers can tell whether to go on; an offset beyond them gives an empty
  // page.
  function page(known: KnownFile[], {query = "", offset = 0, limit = 50}: Paging, complaint: string) {
    const isValid = query.length <= 200 && isCount(offset, 0) && isCount(limit, 1, 100)
    if (!isValid) throw new Error(complaint)
    const wanted = query.toLowerCase()
    const matching = wanted ? known.filter(({name}) => name.toLowerCase().includes(wanted)) : known
    return {total: matching.length, items: matching.slice(offset, offset + limit)}
  }

  /** For all that assistants read: a link in the workspace may lead to any file of the user's. */
  async function assertInside(path: string) {
    // Both paths are resolved, because a root that is itself a link would otherwise seem to
    // contain none of its real files.
    const [root, file] = await Promise.all([sources.root(), path].map(place => sources.realPath(place)))
    if (!isPathWithin(file!, root!)) throw new Error("Document is outside the workspace")
  }

  return {
    getContext() {
      const root = sources.root()
      // Keys are collected first, so that only the files in use get described rather than the
      // whole workspace.
      const isInUse = new Set(
        [sources.active(), sources.selected?.(), ...(sources.opened?.() ?? [])].map(keyOf),
      )
      const used = files
        .list()
        .filter(({path}) => isInUse.has(keyOf(path)))
        .map(describer())
      // A file in front that lies outside of the workspace isn't in the list, so activeFile is
      // null for it as well.
      return {
        rootPath: root || null,
        workspaceName: root ? folderName(root) : null,
        selectedFile: used.find(({selected}) => selected) ?? null,
        activeFile: used.find(({active}) => active) ?? null,
        openedFiles: used.filter(({opened}) => opened),
      }
    },

    listFiles(paging: Paging = {}) {
      const {total, items} = page(files.list(), paging, "Invalid file pagination")
      return {files: items.map(describer()), total}
    },

    listDocuments(paging: Paging = {}) {
      // Filtered before paging, so that total and offset count text documents alone.
      const {total, items} = page(files.list().filter(isTextDocument), paging, "Invalid document pagination")
      const active = sources.active()
      return {
        total,
        documents: items.map(({id, name, path, relativePath}) => ({
          id,
          name,
          relativePath,
          active: path === active,
        })),
      }
    },

    /** The text document of an id, with its path. */
    async findDocument(id: string): Promise<KnownFile | undefined> {
      const file = files.find(id)
      // An unknown id and a file that isn't text both give undefined, while a link that leads
      // outside throws.
      if (!file || !isTextDocument(file)) return undefined
      await assertInside(file.path)
      return file
    },

    /** Fails unless the document in front is one of the workspace. */
    async assertActiveInside() {
      const path = sources.active()
      if (path) await assertInside(path)
      // The check above covered the earlier path; if the user switched during the await, it says
      // nothing about the document now in front.
      if (sources.active() !== path) throw new Error("The active document has changed")
    },

    async readDocument(id: string, {startLine = 1, endLine}: {startLine?: number; endLine?: number} = {}) {
      const root = sources.root()
      // Called through this, so readDocument has to be invoked on the API object and not as a
      // detached function.
      const file = await this.findDocument(id)
      if (!file) throw new Error("Use a document ID from listDocuments in the current workspace")
      const {size} = await sources.stat(file.path)
      // Written as a negation so that a size of NaN is refused too. Exactly 2,097,152 bytes still
      // pass.
      if (!(size <= 2_097_152)) throw new Error("Document is too large (maximum 2 MiB)")
      const live = await sources.readActive(file.path)
      // Only a missing live text falls back to readText. An empty string is a real unsaved state
      // and is kept.
      const text = live ?? (await sources.readText(file.path))
      // The awaits above may outlast a change of folder; the text would then belong to a workspace
      // that is no longer open.
      if (sources.root() !== root) throw new Error("Workspace changed during the read")
      const lines = text.split("\n")
      const end = endLine ?? Math.min(lines.length, startLine + 99)
      if (!isCount(startLine, 1) || !isCount(end, startLine, lines.length) || end - startLine >= 200)
        throw new Error("Read 1-200 valid lines")
      const range = lines.slice(startLine - 1, end).join("\n")
      // Few but very long lines can pass the line check, so the length is bounded as well. The
      // range is refused as a whole, not cut.
      if (range.length > 30_000) throw new Error("Range exceeds 30000 characters")
      return {
        documentId: id,
        name: file.name,
        source: live === null ? "disk" : "active-editor",
        startLine,
        endLine: end,
        totalLines: lines.length,
        text: range,
      }
    },

    ...(sources.search && {
      async searchWorkspace(
        query: TextQuery,
        signal: AbortSignal = new AbortController().signal,
      ): Promise<WorkspaceMatches<WorkspaceMatch & {fileId: string}>> {
        const root = sources.root()
        if (!root) throw new Error("Open a workspace first")
        const {query: text, limit = 50, includes, excludes} = query
        // Checked at run time, since callers may pass values that were merely cast to TextQuery.
        if (typeof text !== "string" || !text || text.length > 200 || !isCount(limit, 1, 100))
          throw new Error("Invalid workspace search")
        if (!isGlobList(includes) || !isGlobList(excludes)) throw new Error("Invalid search globs")
        signal.throwIfAborted()
        const result = await sources.search!(root, {...query, limit}, signal)
        // The source may resolve even though the signal was aborted meanwhile.
        signal.throwIfAborted()
        if (sources.root() !== root) throw new Error("Workspace changed during the search")
        // Filtered here as well, because any search source can be plugged in, and identify adds
        // the paths it gets to the known files.
        const matches = result.matches.filter(({relativePath}) => isVisiblePath(relativePath))
        // Several matches in one file share its id. Each path left was passed in, so the lookup
        // below finds one for every match.
        const ids = files.identify(matches.map(({relativePath}) => relativePath))
        return {
          ...result,
          matches: matches.map(match => ({...match, fileId: ids.get(match.relativePath)!})),
        }
      },
    }),
  }
}

/**
 * Derived from the function, so searchWorkspace is optional in it and callers have to test for it.
 */
export type WorkspaceAgentAPI = ReturnType<typeof createWorkspaceAgentAPI>
