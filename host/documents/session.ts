import {randomUUID} from "node:crypto"
import type {BigIntStats} from "node:fs"
import {readlink, realpath, stat} from "node:fs/promises"
import {basename, dirname, join, relative, resolve} from "node:path"
import {
  ChunkedText,
  type DocumentState,
  isAtOrBelow,
  isMissing,
  pathKey,
  toFilePath,
  unlessMissing,
} from "../../packages/core"
import {isDoneWithin} from "../patience"

/** One open document. */
export interface DocumentSession {
  /** The document's state but for its text. */
  state: Omit<DocumentState, "content">
  text: ChunkedText
  /** The file's text as the session last read or wrote it. */
  disk: ChunkedText
  /** Another text that was found on disk while edits were unsaved, or where the file had been missing. */
  external?: ChunkedText
  /** Texts that gave way to the file's newer one since the last edit; an edit of one may still be on its way. */
  replaced: {revision: number; text: ChunkedText}[]
  /** Names the file's place, whatever links lead there. */
  key: string
  /** Device and inode; none while there is no file. */
  identity?: string
  viewers: Set<number>
  /** For each window the opens that it has not released yet. */
  references: Map<number, number>
  /** The latest edits by operation id, to recognise repeated ones. */
  operations: Map<string, {input: string; revision: number}>
  /** Saves that wait or run. */
  saves: Set<Promise<unknown>>
}

/** Some programs write a file in several steps, each of which is seen. */
const mostReplaced = 8

/**
 * A document that no window has yet.
 * @param disk the file's text; none when there is no file
 */
export function createSession(path: string, disk?: ChunkedText): DocumentSession {
  const text = disk ?? ChunkedText.of("")
  return {
    state: {
      documentId: randomUUID(),
      path: toFilePath(resolve(path)),
      pathEpoch: 0,
      revision: 0,
      persistedRevision: 0,
      resourceState: "present",
      ...(!disk && {pendingCreation: true as const}),
      ...(text.isLossy && {isLossy: true as const}),
      writerId: null,
      leaseEpoch: 0,
      frozen: false,
    },
    text,
    disk: text,
    replaced: [],
    key: keyOf(path),
    viewers: new Set(),
    references: new Map(),
    operations: new Map(),
    saves: new Set(),
  }
}

/** A copy, as windows get it. The text is put together only when somebody reads it. */
export const stateOf = ({state, text}: DocumentSession, extra?: Partial<DocumentState>): DocumentState => ({
  ...state,
  ...extra,
  get content() {
    return text.toString()
  },
})

/** The state as a window gets it. */
export const withRight = <State extends Pick<DocumentState, "writerId" | "isLossy">>(
  state: State,
  {id}: {id: number},
) => ({...state, writable: state.writerId === id && !state.isLossy})

export const hasUnsavedEdits = ({state}: DocumentSession) => state.revision !== state.persistedRevision

/** Text that the host holds for nobody: its window is gone. */
export const isDraft = ({state, viewers}: DocumentSession) => viewers.size === 0 && state.writerId === null

/** Whether a page has the document open. Without one, nobody but the host can save it. */
export const isOpen = ({references}: DocumentSession) => [...references.values()].some(count => count > 0)

export const keyOf = (path: string) => pathKey(resolve(path))

/** The place of a file without links, or the one that a new file at the path would get. */
export async function realPath(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    const own = await ownPath(path)
    const target = isMissing(error) && (await readlink(own).catch(() => undefined))
    return target ? realPath(resolve(dirname(own), target)) : own
  }
}

/** The path of the entry itself, be it a link or gone, below its folder's real path. */
export async function ownPath(path: string): Promise<string> {
  const folder = dirname(resolve(path))
  if (folder === resolve(path)) return folder
  return join(await realpath(folder).catch(() => ownPath(folder)), basename(path))
}

/** The path of a place for those who know a file by another path: below the same link, where that leads there. */
export async function pathLike(known: string, place: string): Promise<string> {
  const folder = dirname(known)
  if (folder === known) return place
  const real = await realPath(folder)
  return isAtOrBelow(keyOf(place), keyOf(real))
    ? join(folder, relative(real, place))
    : pathLike(folder, place)
}

/** Device and inode; as whole numbers, since a double would confuse files on large volumes. */
export const identityOf = ({dev, ino}: BigIntStats) => `${dev}:${ino}`

/** Undefined when nothing is at the path. */
export const examineFile = (path: string): Promise<BigIntStats | undefined> =>
  stat(path, {bigint: true}).catch(unlessMissing)

async function identify(path: string): Promise<string> {
  const place = await realPath(path)
  const file = await examineFile(place).catch(() => undefined)
  return file?.nlink === 1n ? identityOf(file) : keyOf(place)
}

/** Milliseconds that a drive may take to say what is at a path. One of another machine may never answer. */
const PATIENCE_MS = 1000
/** Questions without an answer yet, and whether that is late. Each keeps a thread busy, so none is asked twice. */
const asked = new Map<string, {answer: Promise<string>; isLate: boolean}>()

/**
 * The same for all paths that lead to one file. Hard links are files of their own: the first save parts them. Where the
 * drive doesn't answer, the path itself has to do: work on other drives goes on.
 */
export async function identifyFile(path: string): Promise<string> {
  const known = asked.get(path)
  const question = known ?? {answer: identify(path).finally(() => asked.delete(path)), isLate: false}
  asked.set(path, question)
  if (!question.isLate && (await isDoneWithin(PATIENCE_MS, question.answer))) return question.answer
  question.isLate = true
  return keyOf(path)
}

/** The document has the file's text from now on. */
export function takeDisk(session: DocumentSession, text: ChunkedText) {
  session.disk = session.text = text
  session.external = undefined
  if (text.isLossy) session.state.isLossy = true
  else delete session.state.isLossy
}

/** Takes over what the file holds: into the document when nothing is unsaved, else beside it as a conflict. */
export function followDisk(
  session: DocumentSession,
  text: ChunkedText,
): "unchanged" | "adopted" | "conflict" {
  const {state} = session
  if (text.equals(session.text)) {
    // What was to be saved is there, whoever has written it.
    session.disk = session.text
    state.persistedRevision = state.revision
  }
  if (text.equals(session.disk)) {
    session.external = undefined
    state.resourceState = "present"
    return "unchanged"
  }
  // Edits that were taken back leave nothing to lose.
  if (hasUnsavedEdits(session) && !session.text.equals(session.disk)) {
    session.external = text
    state.resourceState = "conflict"
    return "conflict"
  }
  session.replaced = [
    ...session.replaced.slice(1 - mostReplaced),
    {revision: state.revision, text: session.text},
  ]
  takeDisk(session, text)
  state.persistedRevision = ++state.revision
  state.resourceState = "present"
  return "adopted"
}
