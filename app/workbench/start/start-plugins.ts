import {isMarkdownNote} from "../../../packages/core"
import {appEvents} from "../../services"
import {useFileTreeStore, usePluginMarketStore} from "../../stores"

/** Milliseconds after which plugins start although the first note doesn't show. */
const LONGEST_WAIT = 3000

const idle = () => new Promise(resolve => requestIdleCallback(resolve, {timeout: 500}))

function firstNote() {
  return new Promise<void>(resolve => {
    appEvents.once("editing-file/change", () => resolve())
    setTimeout(resolve, LONGEST_WAIT)
  })
}

/**
 * Reads which plugins there are, once the note with which the window starts can be written in: it waits for nothing.
 * Newer versions show without opening a library.
 */
export async function startPlugins() {
  if (isMarkdownNote(useFileTreeStore().activeFile?.path ?? "")) await firstNote()
  await idle()
  await usePluginMarketStore()
    .refreshAvailablePlugins()
    .catch(error => console.error("Plugins can't be read; the user's choice stays", error))
}
