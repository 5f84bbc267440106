/*
 * Turns what is typed in the search panel into a list of rows. A change of the input, the folder
 * or the panel's visibility cancels the running search and, unless the graph shows, starts another
 * after a pause; its events then fill the rows batch by batch. A generation number ties events to
 * their search, so late ones change nothing. When a file has changed, its rows alone can be
 * replaced without starting over.
 */
import {onScopeDispose, reactive, shallowRef, watch} from "vue"
import type {SearchEvent, SearchMatch, SearchRequest, TextMatch} from "../../../packages/core/channels/search"
import type {TreeRow} from "../../elements/tree/tree-row"
import {failureText} from "../../i18n"
import {type SearchSession, searchApi} from "../../services"
import {splitTopLevelCommas} from "../../services/search/globs"
import {useFileTreeStore} from "../../stores"

type SearchTab = "graph" | "content" | "files"

/** A file, or below it a place in its text. */
export interface ResultRow extends TreeRow {
  match: SearchMatch
}

/** Milliseconds without typing before a search starts. */
const PAUSE = 220
/** Longest time in milliseconds that new rows get to be drawn before more of them come. */
const FRAME = 32

const nextFrame = () =>
  new Promise<void>(resolve => {
    // Animation frames may stop while the window is hidden, so the timer sees to it that the
    // search goes on. Whichever comes first settles the promise.
    const timer = setTimeout(resolve, FRAME)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      resolve()
    })
  })

/** Makes a file's path a pattern that only it fits. */
const patternOf = (relativePath: string) => `/${relativePath.replace(/[*?[{]/g, "[$&]")}`

/** Searches the workspace for what is typed, while the panel shows. */
export function useSearch(isActive: () => boolean) {
  const tree = useFileTreeStore()
  const input = reactive({
    tab: "graph" as SearchTab,
    text: "",
    fileName: "",
    matchCase: false,
    wholeWord: false,
    regex: false,
    includes: "",
    excludes: "",
  })
  const result = reactive({
    state: "idle" as "idle" | "searching" | "completed" | "cancelled" | "failed",
    count: 0,
    limitHit: false,
    error: "",
    warning: "",
  })
  const rows = shallowRef<ResultRow[]>([])
  let session: SearchSession | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Moves on with each cancellation: what belongs to an older search is dropped. */
  let generation = 0
  let rowCount = 0

  function cancel() {
    clearTimeout(timer)
    // Moves on before the session is cancelled, so that an event sent by the cancellation is
    // already too old.
    generation++
    session?.cancel()
    session = undefined
    if (result.state === "searching") result.state = "cancelled"
  }

  function clear() {
    rows.value = []
    rowCount = 0
    Object.assign(result, {state: "idle", count: 0, limitHit: false, error: "", warning: ""})
  }

  // Puts a row for the file above its text matches: matches in a, a, b give the levels 0, 1, 1, 0,
  // 1. Matches of one file must follow each other, or it gets a second heading.
  function rowsOf(matches: readonly SearchMatch[], lastPath?: string): ResultRow[] {
    const found: ResultRow[] = []
    for (const match of matches) {
      const isNewFile = match.kind === "file" || match.path !== lastPath
      if (isNewFile) found.push({key: String(++rowCount), level: 0, match})
      if (match.kind === "text") found.push({key: String(++rowCount), level: 1, match})
      lastPath = match.path
    }
    return found
  }

  const textRequest = (root: string): SearchRequest => ({
    root,
    pattern: input.text,
    includes: splitTopLevelCommas(input.includes),
    excludes: splitTopLevelCommas(input.excludes),
    useIgnoreFiles: true,
    caseSensitive: input.matchCase,
    wholeWord: input.wholeWord,
    regex: input.regex,
  })

  function receive(event: SearchEvent) {
    if (event.type === "warning") result.warning = event.message
    else if (event.type === "complete") {
      const {status, limitHit, message} = event.summary
      const error = message === undefined ? "" : failureText(event.summary)
      Object.assign(result, {state: status, limitHit, error})
    } else {
      result.count += event.matches.length
      // The last path is handed on, so a file whose matches come in two batches keeps one heading.
      rows.value = [...rows.value, ...rowsOf(event.matches, rows.value.at(-1)?.match.path)]
      return nextFrame()
    }
  }

  function start() {
    cancel()
    // Read after the cancellation, which has just changed it.
    const own = generation
    const root = tree.workDir
    const isText = input.tab === "content"
    const pattern = isText ? input.text : input.fileName
    if (!isActive() || !root || input.tab === "graph") {
      result.state = "idle"
      return
    }
    clear()
    if (!pattern) return
    result.state = "searching"
    const listener = (event: SearchEvent) => (own === generation && isActive() ? receive(event) : undefined)
    try {
      session = isText
        ? searchApi.searchText(textRequest(root), listener)
        : searchApi.searchFiles({root, pattern}, listener)
    } catch (error) {
      Object.assign(result, {state: "failed", error: failureText(error)})
    }
  }

  /**
   * Searches a file once more after it has changed, puts what it holds now into the list, and answers the match that
   * took the place of an old one.
   */
  async function findAgain(old: TextMatch): Promise<TextMatch | undefined> {
    const own = generation
    const found: TextMatch[] = []
    // The path a*[1].md becomes the pattern /a[*][[]1].md: each special character stands in
    // brackets to mean itself.
    const request = {...textRequest(tree.workDir ?? ""), includes: [patternOf(old.relativePath)]}
    await searchApi.searchText(request, event => {
      if (event.type === "results") found.push(...event.matches.filter(match => match.kind === "text"))
    }).completion
    if (own !== generation) return undefined
    const isOld = ({match}: ResultRow) => match.path === old.path
    const at = rows.value.findIndex(isOld)
    const others = rows.value.filter(row => !isOld(row))
    // The new rows go where the old ones began: in b, b, a, a, c the old a begins at 2 and the
    // others are b, b, c, so the new ones land before c.
    rows.value = [...others.slice(0, at), ...rowsOf(found), ...others.slice(at)]
    result.count = rows.value.filter(({match, level}) => level === 1 || match.kind === "file").length
    const distance = ({preview, range}: TextMatch) =>
      Math.abs(range.start.line - old.range.start.line) + (preview === old.preview ? 0 : 1e9)
    return found.toSorted((a, b) => distance(a) - distance(b))[0]
  }

  // Copying the input reads all its fields, so a change of any of them is seen. Each change clears
  // the timer of the one before, so quick typing leads to one search, 220 milliseconds after the
  // last key.
  watch([() => ({...input}), () => tree.workDir, isActive], () => {
    cancel()
    if (isActive() && input.tab !== "graph") timer = setTimeout(start, PAUSE)
  })
  onScopeDispose(cancel)

  return {input, result, rows, start, cancel, findAgain}
}
