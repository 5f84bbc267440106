import {nameKey, type WorkspaceFile} from "../../../editor/markdown/wiki/resolve-file"
import {normalizeWikiPath} from "../../../editor/markdown/wiki/target"
import {folderOf} from "../../../packages/core"

const mostSuggestions = 50
const longestQuery = 200

/** Whether a text has the letters of a query in their order, with others between them. */
function isLike(text: string, query: string): boolean {
  const letters = [...query]
  let at = 0
  for (const letter of nameKey(text)) if (letter === letters[at]) at++
  return at === letters.length
}

/**
 * The files that may be meant by what is typed in a link; what stands before the last "/" names their folder. For a wiki
 * link notes only, unless an extension is typed.
 */
export function suggestFiles(
  files: readonly WorkspaceFile[],
  source: string,
  typed: string,
  isWiki: boolean,
): string[] {
  if (typed.length > longestQuery) return []
  const query = typed.replaceAll("\\", "/")
  const slash = query.lastIndexOf("/")
  const needle = nameKey(query.slice(slash + 1))
  const notesOnly = isWiki && !/\../.test(query.slice(slash + 1))
  const folder =
    slash < 0
      ? undefined
      : normalizeWikiPath(
          (query.startsWith("/") ? "" : `${folderOf(source, "linux")}/`) + query.slice(0, slash),
        )
  if (slash >= 0 && folder === undefined) return []
  /** Files whose name begins with what is typed, those whose name contains it, and all others. */
  const found: [WorkspaceFile[], WorkspaceFile[], WorkspaceFile[]] = [[], [], []]
  for (const file of files) {
    const {path, name} = file
    // A wiki link ends its path there.
    if (isWiki && path.includes("#")) continue
    if (notesOnly && !/\.md$/i.test(name)) continue
    if (folder && !path.startsWith(`${folder}/`)) continue
    if (!isLike(slash < 0 ? path : name, needle)) continue
    const at = nameKey(name).indexOf(needle)
    found[at < 0 ? 2 : at > 0 ? 1 : 0].push(file)
    if (!needle && found[0].length === mostSuggestions) break
  }
  // The name with the least beside what is typed comes first: that may be the whole name.
  if (needle) for (const group of found) group.sort((a, b) => a.name.length - b.name.length)
  return found
    .flat()
    .slice(0, mostSuggestions)
    .map(({path}) => path)
}
