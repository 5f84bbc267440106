import {type EditorView, ViewPlugin} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {isModifier} from "../../keyboard"
import {reportError} from "../../report-error"
import {followPresses} from "./pressed-place"

let menu: typeof import("./show-menu") | undefined

/** Shows the editor's own menu in place of the browser's. It loads when it first opens. */
function bindContextMenu(editor: EditorContext, view: EditorView) {
  const {dom} = view
  const listening = new AbortController()
  const {signal} = listening
  const goToPress = followPresses(view, signal)
  let opening: symbol | undefined
  /** Keys that are meant for the menu, but were pressed before it shows. */
  let early: KeyboardEvent[] = []
  let closeMenu: (() => void) | undefined

  const giveUp = () => {
    opening = undefined
    early = []
  }
  const close = () => {
    giveUp()
    closeMenu?.()
  }
  const open = async (event: MouseEvent) => {
    const own = Symbol()
    close()
    opening = own
    menu ??= await import("./show-menu")
    if (opening !== own) return
    if (editor.destroyed || !dom.isConnected) return giveUp()
    closeMenu = menu.showContextMenu(editor, event, () => (closeMenu = undefined))
    const keys = early
    giveUp()
    for (const key of keys) dom.ownerDocument.dispatchEvent(new KeyboardEvent(key.type, key))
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
      open(event).catch(error => {
        giveUp()
        reportError(dom, error)
      })
    },
    {signal},
  )
  // Who presses something else before the menu has loaded wants none any more.
  dom.ownerDocument.addEventListener("pointerdown", giveUp, {capture: true, signal})
  dom.ownerDocument.addEventListener(
    "keydown",
    event => {
      if (!opening || isModifier(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      early.push(event)
    },
    {capture: true, signal},
  )
  dom.addEventListener("qz-block-actions-hide", close, {signal})
  return {
    destroy() {
      listening.abort()
      close()
    },
  }
}

export const contextMenu = (editor: EditorContext) => ViewPlugin.define(view => bindContextMenu(editor, view))
