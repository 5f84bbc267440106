import type {MenuOwner} from "../context"
import {keepKeysWithin} from "../keyboard"
import {floatingHostOf} from "./floating"

/** A modal dialog over an editor. It closes when the editor turns to another document. */
export function createDialog(editor: MenuOwner, className: string): HTMLDialogElement {
  const {view} = editor
  const {page, theme} = floatingHostOf(editor)
  const dialog = page.createElement("dialog")
  dialog.className = `qz-floating qz-dialog ${className}`
  dialog.dataset.qzEditorUi = "true"
  dialog.dataset.documentTheme = theme
  // The keyboard goes back then, of which a view that is changing can't hear.
  const close = () => queueMicrotask(() => dialog.close())
  view.dom.addEventListener("qz-block-actions-hide", close)
  keepKeysWithin(dialog)
  dialog.addEventListener("close", () => {
    view.dom.removeEventListener("qz-block-actions-hide", close)
    dialog.remove()
  })
  return dialog
}

export function createButton(
  page: Document,
  label: string,
  run?: () => void,
  type: "button" | "submit" = "button",
): HTMLButtonElement {
  const button = page.createElement("button")
  Object.assign(button, {type, textContent: label})
  if (run) button.addEventListener("click", run)
  return button
}
