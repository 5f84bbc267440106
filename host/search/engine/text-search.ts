import {closeSync, fstatSync, openSync, readSync} from "node:fs"
import {mkdir, mkdtemp, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {dirname, join, relative} from "node:path"
import {pathKey, toForwardSlashes} from "../../../packages/core"
import {
  DEFAULT_MAX_FILE_SIZE,
  type DocumentSnapshot,
  patternArguments,
  scopeArguments,
} from "../../../packages/search"
import {exists} from "../../path-checks"
import {listFiles} from "./file-search"
import {locateMatches, type MatchedLine} from "./locate-matches"
import {pathInFolder, type SearchTask, withoutDot} from "./search-task"

export interface UnsavedDocument extends DocumentSnapshot {
  /** Undefined when the text was too long to be sent. */
  text?: string
}

let buffer = Buffer.allocUnsafe(1 << 20)

/**
 * Reads a file that was just searched. Synchronous: the thread does nothing else, and thousands of small files
 * take a fraction of the time. The content is valid until the next call.
 */
function readSearched(path: string) {
  const file = openSync(path, "r")
  try {
    const {size, mtimeMs} = fstatSync(file)
    if (size > buffer.length) buffer = Buffer.allocUnsafe(size)
    const length = readSync(file, buffer, 0, size, 0)
    return {content: buffer.subarray(0, length), diskVersion: {size, mtimeMs}}
  } finally {
    closeSync(file)
  }
}

/** Groups the program's messages by file. Files that turn out not to be text are left out. */
function byFile(limit: number, onFile: (path: string, lines: MatchedLine[]) => void) {
  let lines: MatchedLine[] = []
  return (message: string) => {
    if (message.startsWith('{"type":"match"')) {
      if (lines.length <= limit) lines.push(JSON.parse(message).data)
    } else if (message.startsWith('{"type":"end"')) {
      const path = lines[0]?.path.text
      if (path !== undefined && message.includes('"binary_offset":null')) onFile(withoutDot(path), lines)
      lines = []
    }
  }
}

async function searchDisk(task: SearchTask, replaced: Set<string>, limit: number) {
  const {query, root, results} = task
  const maxFileSize = query.maxFileSize ?? DEFAULT_MAX_FILE_SIZE
  const args = [...patternArguments(query), ...scopeArguments(query), `--max-filesize=${maxFileSize}`]
  const onMessage = byFile(limit, (relativePath, lines) => {
    if (replaced.has(pathKey(relativePath))) return
    try {
      const {content, diskVersion} = readSearched(join(root, relativePath))
      const path = pathInFolder(task, relativePath)
      results.add(
        locateMatches(content, lines).map(location => ({
          kind: "text",
          path,
          relativePath,
          ...location,
          source: "disk",
          diskVersion,
        })),
      )
    } catch {} // gone since it was searched
  })
  const isComplete = await task.ripgrep({args}, message => {
    onMessage(message)
    if (results.isBehind) return results.caughtUp()
  })
  if (!isComplete) results.warn("Some files could not be read")
}

/** Answers those of the paths that the search's patterns and ignore files let in. */
async function inScope(task: SearchTask, paths: string[]): Promise<Set<string>> {
  const listed = new Set((await listFiles(task)).map(path => pathKey(path)))
  const unlisted = paths.filter(path => !listed.has(pathKey(path)))
  const areThere = await Promise.all(unlisted.map(path => exists(join(task.root, path))))
  const newPaths = unlisted.filter((_, index) => !areThere[index])
  if (newPaths.length) {
    // For files that are not there yet, empty ones of the same names show what the patterns say.
    const folder = await mkdtemp(join(tmpdir(), "folivant-search-"))
    try {
      for (const path of newPaths) {
        await mkdir(dirname(join(folder, path)), {recursive: true})
        await writeFile(join(folder, path), "")
      }
      for (const path of await listFiles(task, folder)) listed.add(pathKey(path))
    } finally {
      await rm(folder, {recursive: true, force: true})
    }
  }
  return new Set(paths.filter(path => listed.has(pathKey(path))))
}

async function searchDocument(task: SearchTask, text: string, limit: number): Promise<MatchedLine[]> {
  let found: MatchedLine[] = []
  const args = ["--no-config", "--text", ...patternArguments(task.query)]
  await task.ripgrep(
    {args, input: text},
    byFile(limit, (_, lines) => (found = lines)),
  )
  return found
}

async function searchDocuments(task: SearchTask, documents: Map<string, UnsavedDocument>, limit: number) {
  const found = await Promise.all(
    [...documents].map(async ([relativePath, document]) => {
      const {text = ""} = document
      return {relativePath, document, text, lines: await searchDocument(task, text, limit)}
    }),
  )
  const matched = found.filter(({lines}) => lines.length)
  if (!matched.length || task.signal.aborted) return
  const scope = await inScope(
    task,
    matched.map(({relativePath}) => relativePath),
  )
  for (const {relativePath, document, text, lines} of matched) {
    if (!scope.has(relativePath)) continue
    const {documentId, revision} = document
    const path = pathInFolder(task, relativePath)
    task.results.add(
      locateMatches(Buffer.from(text), lines).map(location => ({
        kind: "text",
        path,
        relativePath,
        ...location,
        source: "document",
        documentId,
        revision,
      })),
    )
  }
}

/** Searches the folder's files, with the texts of unsaved documents in place of what the disk holds. */
export async function searchText(task: SearchTask, unsaved: UnsavedDocument[]) {
  const limit = task.results.maxResults
  const documents = new Map(
    unsaved.map(document => [toForwardSlashes(relative(task.root, document.path)), document]),
  )
  for (const [path, {text}] of documents)
    if (text === undefined) task.results.warn(`Too long to be searched before it is saved: ${path}`)
  await Promise.all([
    searchDisk(task, new Set([...documents.keys()].map(path => pathKey(path))), limit),
    searchDocuments(task, documents, limit),
  ])
}
