import {markdownLink} from "../../../editor/markdown/inline-link"
import {type DocumentLink, parseWikiDocument} from "../../../editor/markdown/wiki/document"
import {baseName, pathKey, splitAddress} from "../../../packages/core"
import type {ExportAttachment} from "../../../packages/core/channels/export"
import type {LinkTarget} from "../../../packages/core/channels/links"
import {fsApi} from "../../services"
import {createFileFinder, packedFiles} from "./exported-files"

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

/** The title behind a destination: a picture's caption. */
const title = /\s+(?:"(?:\\.|[^\\"])*"|'(?:\\.|[^\\'])*'|\((?:\\.|[^\\()])*\))\s*$/s

/** Where the destination stands in a link that has one of its own. */
function destinationOf({raw, from}: DocumentLink) {
  const opening = raw.lastIndexOf("](")
  if (opening < 0 || !raw.endsWith(")")) return
  const start = opening + "](".length
  return {from: from + start, to: from + start + raw.slice(start, -1).replace(title, "").length}
}

/**
 * The links that lead to something, in the order of their destinations: that of an image in a link stands before the
 * link's.
 */
async function resolvedLinks(text: string, documentPath: string) {
  const {links} = parseWikiDocument(text.replace(lineBreak, "\n"), "", false)
  const findFile = createFileFinder(documentPath)
  const found = links.map(async link => {
    const place = destinationOf(link)
    if (!place || link.path.startsWith("#")) return
    const unresolved: LinkTarget = {status: "unresolved"} // it may name no file at all
    const {path} = await findFile(link.path).catch(() => unresolved)
    return path === undefined ? undefined : {...place, path, fragment: splitAddress(link.path).fragment}
  })
  const resolved = (await Promise.all(found)).filter(link => link !== undefined)
  return resolved.sort((a, b) => a.from - b.from)
}

/** The files among some paths, each once. */
async function existingFiles(paths: string[]) {
  const unique = [...new Map(paths.map(path => [pathKey(path), path])).values()]
  const areFiles = await Promise.all(unique.map(isFile))
  return unique.filter((_, index) => areFiles[index])
}

/**
 * Finds the files that a document links to, and gives each a name in the folder "assets".
 * @returns the files, and the document with its links changed to them; everything else in it stays as it is
 */
export async function collectMarkdownAssets(text: string, documentPath: string) {
  const links = await resolvedLinks(text, documentPath)
  const files = await packedFiles(documentPath, await existingFiles(links.map(({path}) => path)))
  const names = new Set<string>()
  const assets: ExportAttachment[] = files.map(sourcePath => ({
    entryPath: `assets/${uniqueEntryName(baseName(sourcePath) || "asset", names)}`,
    sourcePath,
  }))
  const entries = new Map(assets.map(({sourcePath, entryPath}) => [pathKey(sourcePath), entryPath]))

  const rawOffset = rawOffsets(text)
  let markdown = ""
  let done = 0
  for (const {path, fragment, ...place} of links) {
    const entryPath = entries.get(pathKey(path))
    if (!entryPath) continue
    const from = rawOffset(place.from)
    const to = rawOffset(place.to)
    const destination = markdownLink("", entryPath).slice("[](".length, -1)
    const anchor = fragment === undefined ? "" : `#${fragment}`
    markdown += text.slice(done, from) + destination.replace(/>?$/, end => anchor + end)
    done = to
  }
  return {markdown: markdown + text.slice(done), assets}
}
