import {event, toFilePath} from "../../../packages/core"
import * as files from "../../../packages/core/channels/files"
import {ask, getBridge, hear, requester} from "../bridge"

/** Called for each event of a folder watch, by the event's name; "error" gets {event: "error", error}. */
type WatchHandlers = Record<string, (event: files.WatchEvent) => void>

/** Ends the watch. */
export interface FolderWatch {
  (): Promise<void>
  /** Settles with the host's answer; rejects when the folder cannot be watched. */
  readonly started: Promise<unknown>
}

/**
 * Watches a folder, by default with all that is in it. The handlers hear the events of every folder that this page
 * watches.
 */
function watchDir(root: string, handlers: WatchHandlers, options?: files.WatchOptions): FolderWatch {
  const bridge = getBridge()
  const started = ask(bridge, files.watchDir, root, options)
  // Whoever doesn't ask for it must not make the page report an unhandled failure.
  started.catch(() => {})
  const channels: Record<string, typeof files.watchEvents.error> = files.watchEvents
  const stops = Object.entries(handlers).map(([name, handler]) =>
    hear(bridge, channels[name] ?? event<[files.WatchEvent]>(`files/watch/${name}`), handler),
  )
  const stop = async () => {
    try {
      await ask(bridge, files.unwatchDir, root, options)
    } finally {
      for (const end of stops) end()
    }
  }
  return Object.assign(stop, {started})
}

/** Files and folders. Changing operations answer a result that the caller tests; reading ones reject. */
export const fsApi = {
  stat: requester(files.stat),
  exists: requester(files.exists),
  isWritable: requester(files.isWritable),
  identify: requester(files.identify),
  realPath: requester(files.realPath),
  basename: requester(files.basename),
  dirname: requester(files.dirname),
  join: requester(files.join),
  relative: requester(files.relative),
  copy: requester(files.copy),
  moveToTrash: requester(files.moveToTrash),
  remove: requester(files.remove),
  removeDir: requester(files.removeDir),
  create: requester(files.create),
  move: requester(files.move),
  readFile: requester(files.readFile),
  readBinaryFile: requester(files.readBinaryFile),
  writeFile: requester(files.writeFile),
  writeBinaryFile: requester(files.writeBinaryFile),
  writeExistingFile: requester(files.writeExistingFile),
  mkdir: requester(files.mkdir),
  readDir: requester(files.readDir),
  readDirs: requester(files.readDirs),
  watchDir,
}

export type FilesClient = typeof fsApi

export const filePathApi = {
  /** The path of a dropped or picked file. */
  getPathForFile: (file: File) => toFilePath(getBridge().getPathForFile(file)),
}
