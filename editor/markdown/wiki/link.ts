import {baseName} from "../../../packages/core"

/** A wiki link as it stands in a text: `[[target#heading|alias]]`, or `![[target|size]]` for an embed. */
export interface WikiLink {
  /** Start of the link: the "!" of an embed, else the first "[". */
  from: number
  /** End of the closing "]]". */
  to: number
  /** The whole target, fragment included. */
  path: string
  /** The text after the "|"; empty when only white space follows it. */
  alias?: string
  /** The text to show. */
  label: string
  embed: boolean
  raw: string
  /** The path before its first "#"; empty for a link into the same document. */
  target: string
  /** A heading of the target, or a path of headings: "Chapter#Section". */
  heading?: string
  blockId?: string
  /** The size that an embed's alias gives: "300" or "300x200". */
  width?: number
  height?: number
}

/** Whether an odd number of backslashes stands directly before the offset. */
export function isEscapedAt(text: string, offset: number): boolean {
  let start = offset
  while (text[start - 1] === "\\") start--
  return (offset - start) % 2 === 1
}

export const unescapeWikiText = (text: string) => text.replace(/\\(?=[|\]])/g, "")

/** Offset of the "[[" of a link that may begin at the offset, or -1. */
function openingAt(text: string, offset: number): number {
  const embed = text.startsWith("![[", offset)
  if (!embed && (!text.startsWith("[[", offset) || text[offset - 1] === "!")) return -1
  return isEscapedAt(text, offset) ? -1 : offset + Number(embed)
}

/** Whether a wiki link may begin at the offset, closed or not. */
export const isWikiLinkStart = (text: string, offset: number) => openingAt(text, offset) >= 0

/**
 * Finds the end of the path, the beginning of the alias, if any, and the closing "]]" on the line; nothing without that.
 * The first "|" parts them, or else one behind a backslash, as other programs write links in tables: no file's name can
 * hold it, though a heading may.
 */
function scanBody(text: string, from: number) {
  let separator = -1
  let escapedBar = -1
  let hasHeading = false
  let escaped = false
  for (let at = from; at < text.length; at++) {
    const character = text[at]
    if (character === "\n" || character === "\r") return
    if (character === "[" && text[at + 1] === "[") return
    hasHeading ||= character === "#"
    if (escaped) {
      if (character === "|" && escapedBar < 0 && !hasHeading) escapedBar = at
    } else if (character === "]" && text[at + 1] === "]") {
      if (separator >= 0) return {pathEnd: separator, aliasStart: separator + 1, close: at}
      if (escapedBar >= 0) return {pathEnd: escapedBar - 1, aliasStart: escapedBar + 1, close: at}
      return {pathEnd: at, close: at}
    } else if (character === "|" && separator < 0) separator = at
    escaped = character === "\\" && !escaped
  }
}

const forbidden = /[\0-\x1f<>]/
const urlScheme = /^[a-z][a-z\d+.-]*:/i
const drivePath = /^[a-z]:[\\/]/i
const size = /^(\d+)(?:x(\d+))?$/

function isTarget(path: string, fileName: string): boolean {
  if (!fileName && !path.startsWith("#")) return false
  if (path === "#" || fileName === "." || fileName === "..") return false
  return !forbidden.test(path) && (!urlScheme.test(path) || drivePath.test(path))
}

/** The wiki link that begins exactly at the offset. */
export function wikiLinkAt(text: string, offset: number): WikiLink | undefined {
  const opening = openingAt(text, offset)
  if (opening < 0) return
  const body = scanBody(text, opening + 2)
  if (!body) return

  const {pathEnd, aliasStart, close} = body
  const path = unescapeWikiText(text.slice(opening + 2, pathEnd)).trim()
  const hash = path.indexOf("#")
  const target = hash < 0 ? path : path.slice(0, hash)
  const fragment = hash < 0 ? "" : path.slice(hash + 1)
  const fileName = baseName(target, "windows")
  if (!isTarget(path, fileName)) return

  const embed = opening > offset
  const alias = aliasStart === undefined ? undefined : unescapeWikiText(text.slice(aliasStart, close)).trim()
  const [sized, width, height] = (embed && alias?.match(size)) || []
  const to = close + 2
  return {
    from: offset,
    to,
    path,
    ...(alias !== undefined && {alias}),
    label: sized ? fileName : alias || fileName || fragment,
    embed,
    raw: text.slice(offset, to),
    target,
    ...(fragment.startsWith("^") ? {blockId: fragment.slice(1)} : fragment && {heading: fragment}),
    ...(width && {width: Number(width)}),
    ...(height && {height: Number(height)}),
  }
}

/** A link as it is written, up to the end of its path. */
export const withoutAlias = ({raw, embed}: WikiLink) =>
  raw.slice(0, scanBody(raw, Number(embed) + 2)!.pathEnd)

/** All wiki links of a text, from left to right. */
export function wikiLinks(text: string): WikiLink[] {
  const links: WikiLink[] = []
  for (let at = text.indexOf("[["); at >= 0; at = text.indexOf("[[", at)) {
    const link = wikiLinkAt(text, text[at - 1] === "!" ? at - 1 : at)
    if (link) links.push(link)
    at = link ? link.to : at + 1
  }
  return links
}
