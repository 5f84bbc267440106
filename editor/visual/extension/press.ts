import {type EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import {isDragging, setDragging} from "../../syntax"

/** While the pointer is pressed nothing may move under it: decorations are built anew after its release. */
class PointerPress implements PluginValue {
  private destroyed = false

  constructor(private readonly view: EditorView) {
    view.contentDOM.addEventListener("pointerdown", this.press, true)
    for (const type of ["pointerup", "pointercancel", "blur"]) window.addEventListener(type, this.release)
  }

  private readonly press = (event: PointerEvent) => {
    const target = event.target as Element
    if (event.button === 0 && !target.closest("button, input, [data-qz-editor-ui]")) this.setDragging(true)
  }

  /** The framework's own handling of the release, and the click, come first. */
  private readonly release = () => {
    if (!isDragging(this.view.state)) return
    setTimeout(() => {
      if (!this.destroyed && isDragging(this.view.state)) this.setDragging(false)
    })
  }

  private setDragging(isDragging: boolean) {
    this.view.dispatch({effects: setDragging.of(isDragging)})
  }

  destroy() {
    this.destroyed = true
    this.view.contentDOM.removeEventListener("pointerdown", this.press, true)
    for (const type of ["pointerup", "pointercancel", "blur"]) window.removeEventListener(type, this.release)
  }
}

export const pointerPress = ViewPlugin.fromClass(PointerPress)
