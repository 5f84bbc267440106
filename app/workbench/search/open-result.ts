import {codedError, createTurns, hasCode} from "../../../packages/core"
import type {SearchMatch, TextMatch} from "../../../packages/core/channels/search"
import {enterText, fsApi, revealTextLocation} from "../../services"
import {openFileByPath} from "../../stores"
import {openBesideTool} from "../sidebar/stay"

/** How often a view is asked for the place, and the milliseconds between: its text may still be on its way. */
const ATTEMPTS = 80
const INTERVAL = 25

/** Finds a match again whose file has changed since. */
type FindAgain = (match: TextMatch) => Promise<TextMatch | undefined>

let latest = 0
const inTurn = createTurns()

async function assertUnchanged({path, diskVersion}: TextMatch) {
  if (!diskVersion) return
  const {size, mtime} = await fsApi.stat(path)
  // Dates are rounded to whole milliseconds.
  if (size !== diskVersion.size || Math.abs(mtime.getTime() - diskVersion.mtimeMs) > 1)
    throw codedError("SEARCH_RESULT_STALE", "SEARCH_RESULT_STALE")
}

/**
 * Opens a match's file and goes to the match in it.
 * @returns false when nothing that shows the file can go there; true also when the user has chosen another match
 */
async function navigateToSearchResult(match: SearchMatch, navigation: number): Promise<boolean> {
  const isOvertaken = () => navigation !== latest
  if (match.kind === "text") await assertUnchanged(match)
  if (isOvertaken()) return true
  const open = () => openBesideTool(() => openFileByPath(match.path))
  if (match.kind === "file") return enterText(match.path, {open})
  if (!(await open())) return false
  const {path, offsets, range, documentId, revision} = match
  const location = {path, ...offsets, line: range.start.line, documentId, revision}
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    if (isOvertaken() || (await revealTextLocation(location))) return true
    await new Promise(resolve => setTimeout(resolve, INTERVAL))
  }
  return isOvertaken()
}

async function navigate(match: SearchMatch, navigation: number, findAgain?: FindAgain) {
  try {
    return await navigateToSearchResult(match, navigation)
  } catch (error) {
    const isStale = hasCode(error, "SEARCH_RESULT_STALE") && match.kind === "text"
    const found = isStale ? await findAgain?.(match) : undefined
    if (!found) throw error
    return navigateToSearchResult(found, navigation)
  }
}

/** Goes to a match when the way to the one before it has ended; of several that wait, only to the newest. */
export function queueSearchNavigation(match: SearchMatch, findAgain?: FindAgain): Promise<boolean> {
  const navigation = ++latest
  return inTurn(() => (navigation === latest ? navigate(match, navigation, findAgain) : true))
}
