import type {EditorView} from "@codemirror/view"

const scrolling = new Set(["wheel", "mousewheel", "touchstart", "touchmove"])

/** What the editor leaves to its widgets: every event but those that scroll it. */
export const widgetIgnoresEvent = (event: Event) => !scrolling.has(event.type)

/** Selects text for a click on a widget and gives the editor the focus. */
export function selectFromWidget(view: EditorView, anchor: number, head = anchor) {
  view.dispatch({selection: {anchor, head}, userEvent: "select.pointer"})
  view.focus()
}

/** Keeps a press on a widget from the editor and the browser. */
export function claim(event: Event) {
  event.preventDefault()
  event.stopPropagation()
}
