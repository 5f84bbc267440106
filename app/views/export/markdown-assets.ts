import {markdownLink} from "../../../editor/markdown/inline-link"
import {type DocumentLink, parseWikiDocument} from "../../../editor/markdown/wiki/document"
import {baseName, pathKey, resolveFileReference, splitAddress} from "../../../packages/core"
import type {ExportAttachment} from "../../../packages/core/channels/export"
import {fsApi} from "../../services"

const lineBreak = /\r\n?/g

/** Offsets of a text as it is, for those of the same text with line feeds only. They have to be asked for in order. */
function rawOffsets(text: string) {
  const pairs = Array.from(text.matchAll(lineBreak), ({index, 0: {length}}, at) => ({
    index,
    length,
    at,
  })).filter(({length}) => length === 2)
  let passed = 0
  return (offset: number) => {
    while (pairs[passed] && pairs[passed]!.index - passed < offset) passed++
    return offset + passed
  }
}

/** A name that no other file of the archive has, also where capitals don't count. */
function uniqueEntryName(name: string, taken: Set<string>): string {
  const dot = name.lastIndexOf(".")
  const [stem, ending] = dot < 0 ? [name, ""] : [name.slice(0, dot), name.slice(dot)]
  let unique = name
  for (let number = 1; taken.has(unique.toLowerCase()); number++) unique = `${stem}-${number}${ending}`
  taken.add(unique.toLowerCase())
  return unique
}

const isFile = (path: string) =>
  fsApi.stat(path).then(
    status => status.isFile,
    () => false,
  )

/** Where the destination stands in a link that has one of its own. */
function destinationOf({raw, from}: DocumentLink) {
  const start = raw.lastIndexOf("](") + 1
  return start && raw.endsWith(")") ? {from: from + start, to: from + raw.length} : undefined
}

/**
 * Finds the files that a document links to, and gives each a name in the folder "assets".
 * @returns the files, and the document with its links changed to them; everything else in it stays as it is
 */
export async function collectMarkdownAssets(text: string, documentPath: string) {
  const assets: ExportAttachment[] = []
  const entries = new Map<string, string | undefined>()
  const names = new Set<string>()

  async function entryFor(path: string) {
    const key = pathKey(path)
    if (!entries.has(key)) {
      const entryPath = (await isFile(path))
        ? `assets/${uniqueEntryName(baseName(path) || "asset", names)}`
        : undefined
      if (entryPath) assets.push({entryPath, sourcePath: path})
      entries.set(key, entryPath)
    }
    return entries.get(key)
  }

  const {links} = parseWikiDocument(text.replace(lineBreak, "\n"), "", false)
  const rawOffset = rawOffsets(text)
  let markdown = ""
  let done = 0
  // An image inside a link comes first: its destination stands before that of the link.
  const written = links
    .flatMap(link => ({link, place: destinationOf(link)}))
    .filter(({place}) => place)
    .sort((a, b) => a.place!.from - b.place!.from)
  for (const {link, place} of written) {
    const {fragment} = splitAddress(link.path)
    let path: string
    try {
      path = resolveFileReference(documentPath, link.path)
    } catch {
      continue // it names no file
    }
    const entryPath = link.path.startsWith("#") ? undefined : await entryFor(path)
    if (!entryPath) continue
    const from = rawOffset(place!.from)
    const to = rawOffset(place!.to)
    const destination = markdownLink("", entryPath).slice(2)
    const anchor = fragment === undefined ? "" : `#${fragment}`
    markdown += text.slice(done, from) + destination.replace(/>?\)$/, end => anchor + end)
    done = to
  }
  return {markdown: markdown + text.slice(done), assets}
}
