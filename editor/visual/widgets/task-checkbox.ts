/*
 * Shows a task's marker as a checkbox and carries a click on it into the document as a change of
 * one character.
 */
import {type EditorView, WidgetType} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {isLocked} from "../../syntax"
import {editorTexts} from "../../texts"

/** The box of a task, in place of its marker "[ ]". */
export class TaskCheckboxWidget extends WidgetType {
  private readonly label = editorTexts(this.editor.preferences.locale).taskDone

  constructor(
    private readonly editor: EditorWith<"replaceRange" | "preferences">,
    readonly checked: boolean,
    readonly readOnly: boolean,
  ) {
    super()
  }

  override eq(other: TaskCheckboxWidget) {
    return (["checked", "readOnly", "label"] as const).every(field => other[field] === this[field])
  }

  toDOM(view: EditorView) {
    const box = document.createElement("input")
    box.type = "checkbox"
    box.className = "qz-task-checkbox"
    box.checked = this.checked
    box.disabled = this.readOnly
    box.setAttribute("aria-label", this.label)
    box.addEventListener("change", () => {
      // The browser has already flipped the box by now, so `write` reads the wanted state from it,
      // and a refusal must set it back.
      if (isLocked(view.state) || !this.write(view, box)) box.checked = this.checked
    })
    return box
  }

  private write(view: EditorView, box: HTMLInputElement) {
    // For a widget at 10, the character between the brackets is 11 to 12. Ticking puts `x` there
    // and passes a space as expected; unticking passes `x`, or `X` if that stands there.
    const from = view.posAtDOM(box) + 1
    const current = view.state.sliceDoc(from, from + 1)
    const expected = this.checked ? (current === "X" ? "X" : "x") : " "
    return this.editor.replaceRange(from, from + 1, box.checked ? "x" : " ", expected)
  }

  override ignoreEvent() {
    return true
  }
}
