import type {EditorContext} from "../context"
import {buildEditorOutline} from "./outline"
import {editorRegistry} from "./registry"

/** Milliseconds after an edit. */
const pause = 200

/** Tells the window of the headings of the document that shows. */
export class OutlineNotices {
  private timer?: ReturnType<typeof setTimeout>

  constructor(private readonly editor: EditorContext) {}

  tell() {
    const {editor} = this
    const listeners = editorRegistry.outlineListeners
    if (editor.mode !== "visual" || editor.destroyed || !listeners.size) return
    const index = editor.currentVisualDocument()
    if (!index) return
    const outline = buildEditorOutline(index.blocks)
    for (const listener of listeners) listener(outline, editor)
  }

  /** Tells of what was typed, at its end. */
  tellSoon() {
    if (!editorRegistry.outlineListeners.size) return
    this.end()
    this.timer = setTimeout(() => this.tell(), pause)
  }

  end() {
    clearTimeout(this.timer)
  }
}
