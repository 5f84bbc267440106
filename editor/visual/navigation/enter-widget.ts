import type {EditorView} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {focusQuietly, resetCaretSide} from "./caret"
import {scrollRectIntoView} from "./scroll-into-view"

const blockWidgets = ".qz-block-widget, .qz-image, .qz-hr"

/** The widget that stands at a block's start, if one does: beside lines, or within the block's line. */
function widgetOf(view: EditorView, {from, to}: SyntaxNode): HTMLElement | undefined {
  const {node, offset} = view.domAtPos(from, 1)
  const element = node instanceof Element ? node : node.parentElement
  for (const place of [
    element?.childNodes[offset],
    element?.childNodes[offset - 1],
    element?.closest(".cm-line"),
  ]) {
    if (!(place instanceof HTMLElement)) continue
    const widget = place.matches(blockWidgets) ? place : place.querySelector<HTMLElement>(blockWidgets)
    const position = widget ? view.posAtDOM(widget) : -1
    if (widget && position >= from && position <= to) return widget
  }
}

/** Moves the focus, or for a rule the selection, into the widget that stands for a block. */
export function enterBlockWidget(view: EditorView, block: SyntaxNode, fromBelow: boolean): boolean {
  const widget = widgetOf(view, block)
  if (!widget) return false
  if (widget.matches(".qz-hr")) {
    view.focus()
    view.dispatch({
      selection: {anchor: block.from, head: block.to},
      scrollIntoView: true,
      userEvent: "select",
    })
    return true
  }
  const target = widget.matches(".qz-image")
    ? widget
    : widget.querySelector<HTMLElement>(".qz-rendered-block")
  if (!target) return false
  resetCaretSide(view)
  focusQuietly(target)
  scrollRectIntoView(target, () => {
    const {left, top, bottom, height} = target.getBoundingClientRect()
    const shown = Math.min(height, view.defaultLineHeight)
    return new DOMRect(left, fromBelow ? bottom - shown : top, 0, shown)
  })
  return true
}
