import {encodeAddress, toForwardSlashes} from "../../../packages/core"

// Notes travel between systems: a "\" in a target always separates folders.

/** A dot may also stand within a name: "Dr. Smith", "1. Plans", "Version 2.0". */
const extension = /\.(?!\d+$)[^./\\\s]+$/

/** The file that a wiki target names: a target without an extension means a Markdown file. */
export function wikiTargetPath(path: string): string {
  const [written = ""] = path.split("#", 1)
  // A blank before the "#" is none of the file's.
  const file = written.trimEnd()
  return `${file}${!file || extension.test(file) ? "" : ".md"}${path.slice(written.length)}`
}

/** The address that rendered wiki links carry. "#" still separates the fragment in it. */
export const wikiHref = (path: string) => encodeAddress(toForwardSlashes(wikiTargetPath(path), "windows"))

const escapeWikiText = (text: string) => text.replace(/[|\]]/g, "\\$&").replace(/[\r\n]/g, " ")

export function serializeWikiLink(path: string, label = "", embed = false): string {
  const alias = label && `|${escapeWikiText(label)}`
  return `${embed ? "!" : ""}[[${escapeWikiText(path.trim())}${alias}]]`
}

/** A path below the workspace root with "." and ".." resolved; nothing when it leaves the root or can't be one. */
export function normalizeWikiPath(path: string): string | undefined {
  const kept: string[] = []
  for (const segment of toForwardSlashes(path, "windows").split("/")) {
    if (!segment || segment === ".") continue
    if (segment === "..") {
      if (!kept.pop()) return
    } else if (/[\0-\x1f<>:|?*"]/.test(segment)) return
    else kept.push(segment)
  }
  return kept.join("/")
}
