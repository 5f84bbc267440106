/*
 * Serves the logging channel: page records go to `PageLogs`, while opening the folder and
 * exporting work on the `LogStore`'s files. Both of these flush first, because recent records may
 * still be only in memory.
 */
import {readFile} from "node:fs/promises"
import {dirname, join} from "node:path"
import {failure, unlessMissing} from "../../packages/core"
import * as logging from "../../packages/core/channels/logging"
import type {Shell, ShellWindow} from "../../shell"
import {isInsideFolder} from "../inside-folder"
import type {Ipc} from "../ipc"
import {putFile} from "../replace-file"
import type {PageLogs} from "./pages"
import type {LogStore} from "./store"
import {texts} from "./texts"

async function exportLogs({dialogs, app}: Shell, store: LogStore, window: ShellWindow) {
  const text = texts[dialogs.looks.of(window).language]
  const date = new Date().toISOString().slice(0, 10)
  const destination = await dialogs.pickSavePath(
    {
      title: text.exportLogs,
      startPath: join(app.folders.documents, `Folivant-diagnostics-${date}.jsonl`),
      filters: [{name: text.logs, extensions: ["jsonl"]}],
    },
    window,
  )
  // A dismissed dialog is no failure; false tells the page that nothing was saved.
  if (!destination) return false
  await store.flush()
  // An export among the logs could replace one of the files that it is about to read.
  if (await isInsideFolder(store.directory, dirname(destination))) throw failure("amongLogs")
  // The files come oldest first, so the joined text keeps the order of time. `join` turns an
  // undefined entry into nothing.
  const contents = await Promise.all(store.files.map(file => readFile(file, "utf8").catch(unlessMissing)))
  await putFile(destination, contents.join(""), 0o600)
  return true
}

export function registerLoggingIpc(shell: Shell, ipc: Ipc, store: LogStore, pages: PageLogs) {
  ipc.serve(logging, {
    record: (window, record) => pages.record(window, record),
    async openDirectory() {
      await store.flush()
      if (await shell.desktop.openPath(store.directory)) throw failure("logsNotOpened")
    },
    exportLogs: window => exportLogs(shell, store, window),
  })
}
