/*
 * Serves the file requests of all windows by joining the file API, the trash and two sets of
 * folder watches. Single lookups of a folder, its status or its existence pass through a time
 * limit. Moves and removals first go through the document protocol, which gets the change as a
 * callback and runs it in its own time. Watch requests are split by depth between the two sets,
 * which share the same refresh and send functions.
 */
import {toError} from "../../packages/core"
import * as files from "../../packages/core/channels/files"
import type {Dialogs, ShellWindow} from "../../shell"
import type {DocumentProtocol, DocumentService, WriteCoordinator} from "../documents"
import type {Ipc} from "../ipc"
import {isDoneWithin} from "../patience"
import {createFileApi, toResult} from "./file-api"
import {type FileObserver, FolderWatches} from "./folder-watches"
import {createTrash} from "./trash"
import {watchSingleFolder} from "./watch-folder"

const done = {success: true, data: true} as const

/** Milliseconds that a drive may take to say what is there: it may have to wake up first. */
const PATIENCE_MS = 15_000

/** Fails when the drive doesn't answer: whoever asks can offer something else then. */
async function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  // Nothing here cancels the lookup when time runs out. An answer in time is returned as the same
  // promise, with its value or its own error.
  if (await isDoneWithin(PATIENCE_MS, answer)) return answer
  throw new Error("ETIMEDOUT: the drive doesn't answer")
}

interface FsIpcOptions {
  ipc: Ipc
  dialogs: Dialogs
  documentService: DocumentService
  writeCoordinator: WriteCoordinator
  protocol: Pick<DocumentProtocol, "settleOtherWriters">
  observer?: FileObserver
}

/** Answers the windows' requests for files and folders. */
export function registerFsIpc(options: FsIpcOptions) {
  const {ipc, dialogs, documentService, writeCoordinator, protocol, observer} = options
  const fileApi = createFileApi({documentService, writeCoordinator})
  const discard = createTrash({documentService, dialogs})
  const following = {
    refresh: (path: string) => documentService.refresh(path, {mayReturn: true}),
    send: (window: ShellWindow, event: files.WatchEvent) =>
      ipc.send(window, files.watchEvents[event.event], event),
  }
  // Only the deep watches tell the observer. The two sets are separate, so a window may watch one
  // folder in both ways.
  const trees = new FolderWatches({...following, observer})
  const singleFolders = new FolderWatches({...following, watch: watchSingleFolder})
  // Deep unless isDeep is exactly false, so missing options mean a whole tree. Unwatching must
  // pass the same depth as watching did, or it looks in the other set.
  const watchesFor = (options?: files.WatchOptions) => (options?.isDeep === false ? singleFolders : trees)

  /** Unsaved text in another window stands in the way of a change. */
  async function settled<Data>(
    path: string,
    window: ShellWindow,
    change: () => Promise<files.FileResult<Data>>,
  ): Promise<files.FileResult<Data>> {
    // The change answers with a result of its own, which toResult wraps in a second one. Success
    // takes off the outer layer; a failure to settle is already the result to hand on.
    const outcome = await toResult(() => protocol.settleOtherWriters(path, window, change))
    return outcome.success ? outcome.data : outcome
  }

  ipc.serve(files, {
    readFile: (_, path) => fileApi.read(path),
    readBinaryFile: (_, path) => fileApi.readBinary(path),
    readDir: (_, path) => inTime(fileApi.readDir(path)),
    // A failed folder yields an error value in its place instead of failing the whole list.
    readDirs: (_, paths) => Promise.all(paths.map(path => fileApi.readDir(path).catch(toError))),
    stat: (_, path) => inTime(fileApi.stat(path)),
    exists: (_, path) => inTime(fileApi.exists(path)),
    isWritable: (_, path) => fileApi.isWritable(path),
    identify: (_, paths) => fileApi.identify(paths),
    realPath: (_, path) => fileApi.realPath(path),

    basename: (_, path) => fileApi.basename(path),
    dirname: (_, path) => fileApi.dirname(path),
    join: (_, ...parts) => fileApi.join(...parts),
    relative: (_, from, to) => fileApi.relative(from, to),

    writeFile: (_, path, text) => fileApi.write(path, text),
    writeBinaryFile: (_, path, bytes) => fileApi.writeBinary(path, bytes),
    writeExistingFile: (_, path, text, expected) => fileApi.writeExisting(path, text, expected),
    create: (_, path, text) => fileApi.create(path, text),
    copy: (_, source, destination, options) => fileApi.cp(source, destination, options),
    move: (window, source, destination) => settled(source, window, () => fileApi.rename(source, destination)),
    // Unlike the file API's calls, discard throws or answers a bare value, so it needs its own
    // toResult to fit what settled expects.
    moveToTrash: (window, path) => settled(path, window, () => toResult(() => discard(path, window))),
    remove: (window, path) => settled(path, window, () => fileApi.remove(path)),
    removeDir: (window, path) => settled(path, window, () => fileApi.removeDir(path)),
    mkdir: (_, path, options) => fileApi.mkdir(path, options),

    async watchDir(window, folder, options) {
      await watchesFor(options).watchDirectory(folder, window)
      return done
    },
    unwatchDir(window, folder, options) {
      watchesFor(options).unwatch(folder, window)
      return done
    },
  })
}
