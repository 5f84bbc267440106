import {toError} from "../../packages/core"
import * as files from "../../packages/core/channels/files"
import type {Dialogs} from "../../shell"
import type {DocumentService, WriteCoordinator} from "../documents"
import type {Ipc} from "../ipc"
import {createFileApi, toResult} from "./file-api"
import {FolderWatches} from "./folder-watches"
import {createTrash} from "./trash"

const done = {success: true, data: true} as const

interface FsIpcOptions {
  ipc: Ipc
  dialogs: Dialogs
  documentService: DocumentService
  writeCoordinator: WriteCoordinator
}

/** Answers the windows' requests for files and folders. */
export function registerFsIpc({ipc, dialogs, documentService, writeCoordinator}: FsIpcOptions) {
  const fileApi = createFileApi({documentService, writeCoordinator})
  const discard = createTrash({documentService, dialogs})
  const watches = new FolderWatches({
    refresh: path => documentService.refresh(path),
    send: (window, event) => ipc.send(window, files.watchEvents[event.event], event),
  })

  ipc.serve(files, {
    readFile: (_, path) => fileApi.read(path),
    readBinaryFile: (_, path) => fileApi.readBinary(path),
    readDir: (_, path) => fileApi.readDir(path),
    readDirs: (_, paths) => Promise.all(paths.map(path => fileApi.readDir(path).catch(toError))),
    stat: (_, path) => fileApi.stat(path),
    exists: (_, path) => fileApi.exists(path),
    identify: (_, paths) => fileApi.identify(paths),

    basename: (_, path) => fileApi.basename(path),
    dirname: (_, path) => fileApi.dirname(path),
    join: (_, ...parts) => fileApi.join(...parts),
    relative: (_, from, to) => fileApi.relative(from, to),

    writeFile: (_, path, text) => fileApi.write(path, text),
    writeBinaryFile: (_, path, bytes) => fileApi.writeBinary(path, bytes),
    writeExistingFile: (_, path, text, expected) => fileApi.writeExisting(path, text, expected),
    create: (_, path, text) => fileApi.create(path, text),
    copy: (_, source, destination, options) => fileApi.cp(source, destination, options),
    move: (_, source, destination) => fileApi.rename(source, destination),
    moveToTrash: (window, path) => toResult(() => discard(path, window)),
    remove: (_, path) => fileApi.remove(path),
    removeDir: (_, path) => fileApi.removeDir(path),
    mkdir: (_, path, options) => fileApi.mkdir(path, options),

    async watchDir(window, folder) {
      await watches.watchDirectory(folder, window)
      return done
    },
    unwatchDir(window, folder) {
      watches.unwatch(folder, window)
      return done
    },
  })
}
