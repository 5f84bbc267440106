import {type EditorView, ViewPlugin} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {reportError} from "../../report-error"
import {followPresses} from "./pressed-place"

/** Shows the editor's own menu in place of the browser's. It loads when it first opens. */
function bindContextMenu(editor: EditorContext, view: EditorView) {
  const {dom} = view
  const listening = new AbortController()
  const {signal} = listening
  const goToPress = followPresses(view, signal)
  let opening: symbol | undefined
  let closeMenu: (() => void) | undefined

  const close = () => {
    opening = undefined
    closeMenu?.()
  }
  const open = async (event: MouseEvent) => {
    const own = Symbol()
    close()
    opening = own
    const {showContextMenu} = await import("./show-menu")
    if (opening !== own || editor.destroyed || !dom.isConnected) return
    closeMenu = showContextMenu(editor, event, () => (closeMenu = undefined))
  }
  dom.addEventListener(
    "contextmenu",
    event => {
      const target = event.target as Element
      // Editors inside this one have menus of their own, and so have tools.
      const tools = target.closest("[data-qz-editor-ui]")
      if (target.closest("[data-qz-editor]") !== dom || (tools && dom.contains(tools))) return
      event.preventDefault()
      if (!target.closest("[data-qz-table]")) goToPress()
      open(event).catch(error => reportError(dom, error))
    },
    {signal},
  )
  // Who presses something else before the menu has loaded wants none any more.
  const giveUp = () => (opening = undefined)
  dom.ownerDocument.addEventListener("pointerdown", giveUp, {capture: true, signal})
  dom.addEventListener("qz-block-actions-hide", close, {signal})
  return {
    destroy() {
      listening.abort()
      close()
    },
  }
}

export const contextMenu = (editor: EditorContext) => ViewPlugin.define(view => bindContextMenu(editor, view))
