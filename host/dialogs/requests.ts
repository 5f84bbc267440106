import {basename, dirname, extname, join} from "node:path"
import {isMarkdownFile} from "../../packages/core"
import * as channels from "../../packages/core/channels/dialogs"
import type {Dialogs, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {texts} from "./texts"

/** Answers the windows' plain pickers, and takes how each window looks and speaks. */
export function registerDialogIpc({ipc, dialogs}: {ipc: Ipc; dialogs: Dialogs}) {
  const textsFor = (window: ShellWindow) => texts[dialogs.looks.of(window).language]
  ipc.serve(channels, {
    selectDir: (window, startPath) =>
      dialogs.pickFolder({title: textsFor(window).chooseFolder, startPath}, window),
    async selectFile(window) {
      const files = await dialogs.pickFiles({title: textsFor(window).chooseFile}, window)
      return files?.[0] ?? null
    },
    saveFile(window, path) {
      const {saveAs, markdownFile} = textsFor(window)
      const startPath = join(dirname(path), basename(path, extname(path)))
      const ending = extname(path).slice(1)
      const own = ending ? [{name: ending.toUpperCase(), extensions: [ending]}] : []
      const filters = isMarkdownFile(path) ? [{name: markdownFile, extensions: ["md"]}] : own
      return dialogs.pickSavePath({title: saveAs, startPath, filters}, window)
    },
    matchWindow: (window, look) => dialogs.looks.set(window, look),
  })
}
