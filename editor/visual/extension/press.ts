import {type EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import type {EditorContext} from "../../context"

/** While the pointer is pressed nothing may move under it: decorations are built anew after its release. */
class PointerPress implements PluginValue {
  private destroyed = false

  constructor(
    private readonly view: EditorView,
    private readonly editor: EditorContext,
  ) {
    view.contentDOM.addEventListener("pointerdown", this.press, true)
    for (const type of ["pointerup", "pointercancel", "blur"]) window.addEventListener(type, this.release)
  }

  private readonly press = (event: PointerEvent) => {
    const target = event.target as Element
    if (event.button === 0 && !target.closest("button, input, [data-qz-editor-ui]"))
      this.editor.dragging = true
  }

  /** The framework's own handling of the release, and the click, come first. */
  private readonly release = () => {
    if (!this.editor.dragging) return
    setTimeout(() => {
      if (this.destroyed || !this.editor.dragging) return
      this.editor.dragging = false
    })
  }

  destroy() {
    this.destroyed = true
    this.view.contentDOM.removeEventListener("pointerdown", this.press, true)
    for (const type of ["pointerup", "pointercancel", "blur"]) window.removeEventListener(type, this.release)
  }
}

export const pointerPress = (editor: EditorContext) =>
  ViewPlugin.define(view => new PointerPress(view, editor))
