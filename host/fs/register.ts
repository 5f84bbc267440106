/*
 * Binds file channels to handlers, nearly all of them thin calls into one file API built on the
 * document service and the write coordinator. The watches are the only state set up here besides
 * that API: one FolderWatches serves all windows and is handed the window with each call. What it
 * notices goes two ways, to the document service as a refresh and to the window as an event.
 */
import * as files from "../../packages/core/channels/files"
import {errorMessage} from "../documents"
import type {Host} from "../host"
import {createFileApi} from "./file-api"
import {FolderWatches} from "./folder-watches"

const done = {success: true, data: true} as const

/** Answers the windows' requests for files and folders. */
export function registerFsIpc({
  ipc,
  documentService,
  writeCoordinator,
}: Pick<Host, "ipc" | "documentService" | "writeCoordinator">) {
  const fileApi = createFileApi({documentService, writeCoordinator})
  const watches = new FolderWatches({
    refresh: path => documentService.refresh(path),
    send: (window, event) => ipc.send(window, files.watchEvents[event.event], event),
  })

  ipc.handle(files.readFile, (_, path) => fileApi.read(path))
  ipc.handle(files.readBinaryFile, (_, path) => fileApi.readBinary(path))
  ipc.handle(files.readDir, (_, path) => fileApi.readDir(path))
  // A folder that can't be listed becomes an error in its own place, so the others still arrive,
  // in the order of the paths.
  ipc.handle(files.readDirs, (_, paths) =>
    Promise.all(paths.map(path => fileApi.readDir(path).catch(error => ({error: errorMessage(error)})))),
  )
  ipc.handle(files.stat, (_, path) => fileApi.stat(path))
  ipc.handle(files.exists, (_, path) => fileApi.exists(path))

  ipc.handle(files.basename, (_, path) => fileApi.basename(path))
  ipc.handle(files.dirname, (_, path) => fileApi.dirname(path))
  ipc.handle(files.join, (_, ...parts) => fileApi.join(...parts))
  ipc.handle(files.relative, (_, from, to) => fileApi.relative(from, to))

  ipc.handle(files.writeFile, (_, path, text) => fileApi.write(path, text))
  ipc.handle(files.writeBinaryFile, (_, path, bytes) => fileApi.writeBinary(path, bytes))
  ipc.handle(files.writeExistingFile, (_, path, text, expected) =>
    fileApi.writeExisting(path, text, expected),
  )
  ipc.handle(files.create, (_, path, text) => fileApi.create(path, text))
  ipc.handle(files.copy, (_, source, destination, options) => fileApi.cp(source, destination, options))
  ipc.handle(files.move, (_, source, destination) => fileApi.rename(source, destination))
  ipc.handle(files.remove, (_, path) => fileApi.remove(path))
  ipc.handle(files.removeDir, (_, path) => fileApi.removeDir(path))
  ipc.handle(files.mkdir, (_, path, options) => fileApi.mkdir(path, options))

  // Answers once the watch is set up; if watchDirectory rejects, so does the request, and done
  // isn't sent.
  ipc.handle(files.watchDir, async (window, folder) => {
    await watches.watchDirectory(folder, window)
    return done
  })
  ipc.handle(files.unwatchDir, (window, folder) => {
    watches.unwatch(folder, window)
    return done
  })
}
