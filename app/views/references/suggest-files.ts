import {
  baseName,
  isHiddenPath,
  isPathWithin,
  relativeHref,
  relativePath,
  resolveFileReference,
  withoutTrailingSeparators,
} from "../../../packages/core"
import {linksApi} from "../../services"
import {linkScope} from "./link-scope"

const longestQuery = 200

interface FileSuggestion {
  name: string
  /** Relative to the workspace. */
  path: string
  /** What the link says. */
  href: string
}

async function suggestNotes(root: string, document: string, query: string): Promise<FileSuggestion[]> {
  const paths = await linksApi.suggestFiles(linkScope(), document, query, true)
  // No way leads into the workspace from outside but the one that begins there.
  const isOutside = !isPathWithin(document, root)
  return paths.map(path => {
    const href = isOutside ? `/${path}` : relativePath(document, `${root}/${path}`)
    return {
      name: baseName(path),
      path,
      href: /^[^./].*\//.test(href) ? `./${href}` : href,
    }
  })
}

/** Looks for names of files in the workspace, or in the folder that is typed before the last "/". */
async function suggestFiles(root: string, document: string, typed: string): Promise<FileSuggestion[]> {
  const query = typed.replaceAll("\\", "/")
  const slash = query.lastIndexOf("/")
  const folder =
    slash < 0
      ? root
      : resolveFileReference(document, query.slice(0, slash + 1).replace(/[%#]/g, encodeURIComponent))
  if (!isPathWithin(folder, root) || isHiddenPath(folder)) return []
  // A leading "/" stands for the workspace.
  const below = slash < 0 ? "" : `${withoutTrailingSeparators(folder).slice(root.length)}/`
  const paths = await linksApi.suggestFiles(linkScope(), document, below + query.slice(slash + 1), false)
  return paths.map(path => ({name: baseName(path), path, href: relativeHref(document, `${root}/${path}`)}))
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
    : suggestFiles(root, document, query))
  return signal.aborted || linkScope().root !== root ? [] : suggestions
}
