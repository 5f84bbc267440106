/*
 * Draws the range held in `aiContextField`: an empty one as a single insertion point, any other as
 * a mark between two boundary widgets. The decorations are computed again when that field changes.
 */
import {Decoration, EditorView, WidgetType} from "@codemirror/view"
import {aiContextField} from "../../agent/context-range"

class ContextBoundaryWidget extends WidgetType {
  constructor(readonly side: "start" | "end") {
    super()
  }

  /**
   * Widgets of the same side count as equal, so CodeMirror can keep the drawn element when the
   * decorations are computed again.
   */
  override eq(other: ContextBoundaryWidget) {
    return other.side === this.side
  }

  toDOM() {
    const boundary = document.createElement("span")
    boundary.className = "qz-ai-context-boundary"
    boundary.dataset.side = this.side
    boundary.dataset.qzEditorUi = "true"
    boundary.ariaHidden = "true"
    return boundary
  }
}

class AiInsertionPointWidget extends WidgetType {
  override eq() {
    return true
  }

  toDOM() {
    const point = document.createElement("span")
    point.className = "qz-ai-cursor-context"
    point.ariaLabel = "AI insertion point"
    return point
  }
}

const insertionPoint = Decoration.widget({widget: new AiInsertionPointWidget(), side: 1})
const start = Decoration.widget({widget: new ContextBoundaryWidget("start"), side: -1})
const end = Decoration.widget({widget: new ContextBoundaryWidget("end"), side: 1})
const selection = Decoration.mark({class: "qz-ai-context-selection"})

/** What marks the stretch that the assistant works on. */
const aiContextDecorations = (from: number, to: number) =>
  from === to ? [insertionPoint.range(from)] : [start.range(from), selection.range(from, to), end.range(to)]

/** A table marks its cells itself. */
export const contextMarks = [
  aiContextField,
  EditorView.decorations.compute([aiContextField], state => {
    const range = state.field(aiContextField)
    // `Decoration.set` isn't asked to sort here, so the ranges must come in order: for 3 to 8, the
    // start at 3, the mark from 3, the end at 8.
    return range && !range.cells
      ? Decoration.set(aiContextDecorations(range.from, range.to))
      : Decoration.none
  }),
]
