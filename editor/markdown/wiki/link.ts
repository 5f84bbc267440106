import {baseName} from "../../../packages/core"

/** A wiki link as it stands in a text: `[[target#heading|alias]]`, or `![[target|size]]` for an embed. */
export interface WikiLink {
  /** Start of the link: the "!" of an embed, else the first "[". */
  from: number
  /** End of the closing "]]". */
  to: number
  /** The whole target, fragment included. */
  path: string
  /** The text after the first "|"; empty when only white space follows it. */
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

/** Finds the first unescaped "|" and the closing "]]" on the line; `close` is -1 when there is none. */
function scanBody(text: string, from: number) {
  let separator = -1
  let escaped = false
  for (let at = from; at < text.length; at++) {
    const character = text[at]
    if (character === "\n" || character === "\r") break
    if (character === "[" && text[at + 1] === "[") break
    if (!escaped) {
      if (character === "]" && text[at + 1] === "]") return {separator, close: at}
      if (character === "|" && separator < 0) separator = at
    }
    escaped = character === "\\" && !escaped
  }
  return {separator, close: -1}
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
  const {separator, close} = scanBody(text, opening + 2)
  if (close < 0) return

  const path = unescapeWikiText(text.slice(opening + 2, separator < 0 ? close : separator)).trim()
  const hash = path.indexOf("#")
  const target = hash < 0 ? path : path.slice(0, hash)
  const fragment = hash < 0 ? "" : path.slice(hash + 1)
  const fileName = baseName(target, "windows")
  if (!isTarget(path, fileName)) return

  const embed = opening > offset
  const alias = separator < 0 ? undefined : unescapeWikiText(text.slice(separator + 1, close)).trim()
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
