/*
 * Shows an alert's header as a widget that cannot be edited; a press on it leads to the source
 * behind the marker.
 */
import {type EditorView, WidgetType} from "@codemirror/view"
import {createAlertHeader} from "../../preview/alert-header"
import {claim, selectFromWidget} from "./pointer"

/** Icon and name above an alert. `type` is in upper case. */
export class AlertHeaderWidget extends WidgetType {
  constructor(readonly type: string) {
    super()
  }

  override eq(other: AlertHeaderWidget) {
    return other.type === this.type
  }

  toDOM(view: EditorView) {
    const {type} = this
    const header = createAlertHeader(type)
    header.contentEditable = "false"
    header.dataset.qzEditorUi = "true"
    header.addEventListener("pointerdown", event => {
      claim(event)
      // With the type NOTE the caret goes 3 + 4 = 7 characters past the header's position, right
      // behind `[!NOTE]`.
      selectFromWidget(view, view.posAtDOM(header) + "[!]".length + type.length)
    })
    return header
  }

  override ignoreEvent() {
    return true
  }
}
