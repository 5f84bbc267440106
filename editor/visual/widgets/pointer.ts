import type {EditorView} from "@codemirror/view"

const scrolling = new Set(["wheel", "mousewheel", "touchstart", "touchmove"])

/** What the editor leaves to its widgets: every event but those that scroll it. */
export const widgetIgnoresEvent = (event: Event) => !scrolling.has(event.type)

/** Whether an event copies or cuts a widget that has the focus as a whole, and not some text that is selected in it. */
export function copiesWidget({type, target}: Event): boolean {
  const page = (target as Node).ownerDocument
  const isWhole = page?.activeElement?.matches(".qz-rendered-block, .qz-block-fold-placeholder")
  return /^(?:copy|cut)$/.test(type) && isWhole === true && page!.getSelection()?.isCollapsed !== false
}

/** Whether the pointer is on the line of a picture that has it for itself, and not on the picture. */
export const isBesidePicture = (target: Element) => target.matches(".qz-image-block")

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
