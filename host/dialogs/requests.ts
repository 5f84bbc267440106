/*
 * Answers a window's requests for a folder, a file or a save path by showing a picker and
 * returning the chosen path or null. Titles come from the language that `dialogs.looks` holds for
 * the asking window, which `matchWindow` sets.
 */
import {basename, dirname, extname, join} from "node:path"
import {isMarkdownFile} from "../../packages/core"
import * as channels from "../../packages/core/channels/dialogs"
import type {Dialogs, ShellWindow} from "../../shell"
import {filePathOf} from "../file-path"
import type {Ipc} from "../ipc"
import {texts} from "./texts"

/** Answers the windows' plain pickers, and takes how each window looks and speaks. */
export function registerDialogIpc({ipc, dialogs}: {ipc: Ipc; dialogs: Dialogs}) {
  const textsFor = (window: ShellWindow) => texts[dialogs.looks.of(window).language]
  // A picker that yields no path gives null, without asking `filePathOf`.
  const chosen = async (path: string | null | undefined) => (path ? filePathOf(path) : null)
  ipc.serve(channels, {
    async selectDir(window, startPath) {
      const title = textsFor(window).chooseFolder
      return chosen(await dialogs.pickFolder({title, startPath}, window))
    },
    async selectFile(window, startPath) {
      const files = await dialogs.pickFiles({title: textsFor(window).chooseFile, startPath}, window)
      return chosen(files?.[0])
    },
    async saveFile(window, path) {
      const {saveAs, markdownFile} = textsFor(window)
      // The ending is taken off the suggested name and goes into the filter instead: "/a/plan.txt"
      // starts as "/a/plan" with the filter TXT. A name without an ending gets no filter.
      const startPath = join(dirname(path), basename(path, extname(path)))
      const ending = extname(path).slice(1)
      const own = ending ? [{name: ending.toUpperCase(), extensions: [ending]}] : []
      const filters = isMarkdownFile(path) ? [{name: markdownFile, extensions: ["md"]}] : own
      return chosen(await dialogs.pickSavePath({title: saveAs, startPath, filters}, window))
    },
    matchWindow: (window, look) => dialogs.looks.set(window, look),
  })
}
