import {cp, lstat, mkdir, readdir, rm, stat, unlink} from "node:fs/promises"
import {basename, dirname, join, relative} from "node:path"
import {
  codedError,
  errorCode,
  failure,
  reportOf,
  toForwardSlashes,
  unlessMissing,
  whenReleased,
} from "../../packages/core"
import type {
  CopyOptions,
  FileResult,
  FileStatus,
  FolderEntry,
  MakeFolderOptions,
} from "../../packages/core/channels/files"
import {
  createDocumentExclusive,
  type DocumentService,
  type WriteCoordinator,
  writeExistingDocument,
} from "../documents"
import {examineFile, identifyFile, identityOf, realPath} from "../file-place"
import {makeFolder} from "../make-folder"
import {exists, isFolder, isTaken, isWritable} from "../path-checks"
import {notAFile, readWhole} from "../read-file"
import {readFolder} from "../read-folder"
import {putFile} from "../replace-file"
import {linkTarget} from "./link-target"
import {moveEntry} from "./move-entry"

interface FileApiOptions {
  documentService: Pick<DocumentService, "managed" | "deleteResource" | "relocate">
  writeCoordinator: WriteCoordinator
}

/** Turns an outcome into an answer that never rejects. */
export async function toResult<Data>(operation: () => Promise<Data>): Promise<FileResult<Data>> {
  try {
    return {success: true, data: await operation()}
  } catch (error) {
    const code = errorCode(error)
    return {
      success: false,
      ...reportOf(error),
      code: typeof code === "string" ? code : "FS_UNKNOWN_ERROR",
    }
  }
}

const fsResult = (change: () => Promise<unknown>): Promise<FileResult> =>
  toResult(async () => {
    await change()
    return true as const
  })

const alreadyExists = () => codedError("EEXIST", failure("destinationExists"))

/** Whether only the letters' case differs and the file system takes both names for the same entry. */
async function isCaseChange(source: string, destination: string) {
  if (source === destination || source.toLowerCase() !== destination.toLowerCase()) return false
  const names = await readdir(dirname(destination))
  return (await isTaken(destination)) && !names.includes(basename(destination))
}

async function statusOf(path: string): Promise<FileStatus> {
  const [target, link] = await Promise.all([stat(path), lstat(path)])
  const {size, dev, ino, mtime, ctime, atime, birthtime} = target
  return {
    size,
    dev,
    ino,
    mtime,
    ctime,
    atime,
    birthtime,
    isFile: target.isFile(),
    isDirectory: target.isDirectory(),
    isSymbolicLink: link.isSymbolicLink(),
  }
}

/**
 * The application's own folder in a workspace travels with the notes, so that anybody may have put links there. What
 * is written in it without the user asking must not end up in another file.
 */
async function refuseLinkedState(path: string) {
  const parts = toForwardSlashes(path).split("/")
  const start = parts.indexOf(".folivant")
  if (start < 0) return
  for (let end = start + 1; end <= parts.length; end++) {
    const status = await lstat(parts.slice(0, end).join("/")).catch(unlessMissing)
    if (status?.isSymbolicLink()) throw codedError("EPERM", failure("linkInTheWay", path))
  }
}

/** Pipes, sockets and devices in a folder stay behind: a copy of one may never end. */
async function isCopied(path: string) {
  const status = await lstat(path)
  return status.isFile() || status.isDirectory() || status.isSymbolicLink()
}

/** One level; a link has the kind of its target, and no kind when it leads nowhere. */
async function listFolder(folder: string): Promise<FolderEntry[]> {
  return Promise.all(
    [...(await readFolder(folder))].map(async ([name, entry]) => {
      const isSymbolicLink = entry.isSymbolicLink()
      const kind = isSymbolicLink ? await linkTarget(join(folder, name)) : entry
      return {
        name,
        isFile: kind?.isFile() ?? false,
        isDirectory: kind?.isDirectory() ?? false,
        isSymbolicLink,
      }
    }),
  )
}

/**
 * Files and folders for everything but open documents: what changes a file waits its turn with the saves of
 * documents, and leaves open documents to the documents service.
 */
export function createFileApi({documentService, writeCoordinator}: FileApiOptions) {
  async function refuseManagedDocument(path: string) {
    if (await documentService.managed(path))
      throw codedError("DOCUMENT_MANAGED", "Managed documents must use the document protocol")
  }

  /** Runs a write alone on the file, whatever path or link leads to it. */
  async function guardedWrite(path: string, operation: () => Promise<unknown>) {
    await refuseLinkedState(path)
    const real = await realPath(path)
    const file = await examineFile(real)
    const keys = file ? [real, `identity:${identityOf(file)}`] : [real]
    return writeCoordinator.exclusive(keys, async () => {
      await writeCoordinator.assertAvailable(real)
      await refuseManagedDocument(path)
      return operation()
    })
  }

  return {
    basename: (path: string) => basename(path),
    dirname: (path: string) => dirname(path),
    join: (...parts: string[]) => join(...parts),
    relative: (from: string, to: string) => relative(from, to),

    read: async (path: string) => (await readWhole(path)).toString(),
    readBinary: (path: string): Promise<Uint8Array> => readWhole(path),
    readDir: listFolder,
    stat: statusOf,
    exists,
    isWritable,
    identify: (paths: string[]) => Promise.all(paths.map(identifyFile)),
    realPath,
    isDir: isFolder,

    write: (path: string, text: string) => fsResult(() => guardedWrite(path, () => putFile(path, text))),

    writeBinary: (path: string, bytes: Uint8Array) =>
      fsResult(() => guardedWrite(path, () => putFile(path, bytes))),

    writeExisting: (path: string, text: string, expected?: string) =>
      fsResult(() => guardedWrite(path, () => writeExistingDocument(path, text, expected))),

    create: (path: string, text = "") =>
      fsResult(async () => {
        await refuseLinkedState(path)
        await writeCoordinator.exclusive([path], () => createDocumentExclusive(path, text))
        writeCoordinator.recreated(path)
      }),

    cp: (source: string, destination: string, {overwrite = true}: CopyOptions = {}) =>
      fsResult(async () => {
        await refuseLinkedState(source)
        await guardedWrite(destination, async () => {
          if (!overwrite && (await isTaken(destination))) throw alreadyExists()
          // Links are copied as they stand, so that those inside a folder lead into the copy.
          const options = {
            recursive: true,
            verbatimSymlinks: true,
            force: overwrite,
            errorOnExist: !overwrite,
            filter: isCopied,
          }
          if (!(await isCopied(source))) throw notAFile(source)
          await cp(source, destination, options).catch(error => {
            throw errorCode(error) === "ERR_FS_CP_EEXIST" ? alreadyExists() : error
          })
        })
        writeCoordinator.recreated(destination)
      }),

    rename: (source: string, destination: string) =>
      fsResult(async () => {
        await documentService.relocate(source, destination, async () => {
          if (!(await isCaseChange(source, destination))) {
            // The name of an open note is taken, also while its file is missing.
            if (await documentService.managed(destination))
              throw codedError("DOCUMENT_MANAGED", failure("destinationExists"))
            if (await isTaken(destination)) throw alreadyExists()
          }
          await moveEntry(source, destination)
        })
        writeCoordinator.recreated(destination)
      }),

    remove: (path: string) =>
      fsResult(() => documentService.deleteResource(path, () => whenReleased(() => unlink(path)))),

    removeDir: (path: string) => {
      const removeAll = () => whenReleased(() => rm(path, {recursive: true, force: true}))
      return fsResult(() => documentService.deleteResource(path, removeAll))
    },

    mkdir: (path: string, options?: MakeFolderOptions) =>
      fsResult(async () => {
        await refuseLinkedState(path)
        await (options?.recursive ? makeFolder(path) : mkdir(path))
        writeCoordinator.recreated(path)
      }),
  }
}

export type FileApi = ReturnType<typeof createFileApi>
