import {
  baseName,
  isHiddenPath,
  isPathWithin,
  relativeHref,
  relativePath,
  resolveFileReference,
} from "../../../packages/core"
import {linksApi, searchApi} from "../../services"
import {linkScope} from "./link-scope"

const mostSuggestions = 50
const longestQuery = 200

interface FileSuggestion {
  name: string
  /** Relative to the workspace. */
  path: string
  /** What the link says. */
  href: string
}

const fromRoot = (root: string, path: string) => relativePath(`${root}/.`, path)

async function suggestNotes(root: string, document: string, query: string): Promise<FileSuggestion[]> {
  const paths = await linksApi.suggestFiles(linkScope(), document, query)
  return paths.map(path => {
    const href = relativePath(document, `${root}/${path}`)
    return {
      name: baseName(path),
      path,
      href: href.includes("/") && !href.startsWith(".") ? `./${href}` : href,
    }
  })
}

/** Looks for names of files in the workspace, or in the folder that is typed before the last "/". */
async function searchFiles(root: string, document: string, typed: string, signal: AbortSignal) {
  const query = typed.replaceAll("\\", "/")
  const slash = query.lastIndexOf("/")
  const folder =
    slash < 0
      ? root
      : resolveFileReference(document, query.slice(0, slash + 1).replace(/[%#]/g, encodeURIComponent))
  if (!isPathWithin(folder, root) || isHiddenPath(folder)) return []
  const found = new Set<string>()
  const search = searchApi.searchFiles(
    {
      root: folder,
      pattern: query.slice(slash + 1),
      useIgnoreFiles: false,
      maxResults: mostSuggestions,
      excludes: ["**/.folivant/**", "**/.git/**"],
    },
    event => {
      if (event.type !== "results") return
      for (const match of event.matches)
        if (match.kind === "file" && !isHiddenPath(match.path)) found.add(match.path)
    },
  )
  const stop = () => search.dispose()
  signal.addEventListener("abort", stop)
  const {status} = await search.completion
  signal.removeEventListener("abort", stop)
  if (status !== "completed") return []
  return [...found].slice(0, mostSuggestions).map(path => ({
    name: baseName(path),
    path: fromRoot(root, path),
    href: relativeHref(document, path),
  }))
}

/** Files that a link in a document may mean, for what is typed of it so far. */
export async function suggestReferenceFiles(
  document: string,
  query: string,
  signal: AbortSignal,
  syntax?: "wiki",
): Promise<FileSuggestion[]> {
  const {root} = linkScope()
  if (!root || signal.aborted || query.length > longestQuery) return []
  const suggestions = await (syntax === "wiki"
    ? suggestNotes(root, document, query)
    : searchFiles(root, document, query, signal))
  return signal.aborted || linkScope().root !== root ? [] : suggestions
}
