import {type EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import type {EditorHost} from "../../api/host"

/** While the pointer is pressed nothing may move under it: decorations are built anew after its release. */
class PointerPress implements PluginValue {
  private destroyed = false

  constructor(
    private readonly view: EditorView,
    private readonly host: EditorHost,
  ) {
    view.contentDOM.addEventListener("pointerdown", this.press, true)
    for (const type of ["pointerup", "pointercancel", "blur"]) window.addEventListener(type, this.release)
  }

  private readonly press = (event: PointerEvent) => {
    const target = event.target as Element
    if (event.button === 0 && !target.closest("button, input, [data-qz-editor-ui]")) this.host.dragging = true
  }

  /** The framework's own handling of the release, and the click, come first. */
  private readonly release = () => {
    if (!this.host.dragging) return
    setTimeout(() => {
      if (this.destroyed || !this.host.dragging) return
      this.host.dragging = false
      this.host.refreshVisual()
    })
  }

  destroy() {
    this.destroyed = true
    this.host.dragging = false
    this.view.contentDOM.removeEventListener("pointerdown", this.press, true)
    for (const type of ["pointerup", "pointercancel", "blur"]) window.removeEventListener(type, this.release)
  }
}

export const pointerPress = (host: EditorHost) => ViewPlugin.define(view => new PointerPress(view, host))
