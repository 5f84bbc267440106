import {EditorSelection} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {liveBlocks} from "../live-blocks/live-block"
import {columnX, leaveCaret} from "./caret"

const blockWidgets = "[data-qz-live], .qz-hr"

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

/**
 * Moves the focus, or for a rule the selection, into the widget that stands for a block.
 * @param column the one that the caret keeps, for keys that lead up or down
 */
export function enterBlockWidget(
  view: EditorView,
  block: SyntaxNode,
  fromBelow: boolean,
  column?: number,
): boolean {
  const widget = widgetOf(view, block)
  if (!widget) return false
  if (widget.matches(".qz-hr")) {
    view.focus()
    view.dispatch({
      selection: EditorSelection.create([EditorSelection.range(block.from, block.to, column)]),
      scrollIntoView: true,
      userEvent: "select",
    })
    return true
  }
  const x = column === undefined ? undefined : columnX(view, column)
  if (!liveBlocks.get(widget)?.enter({fromBelow, x})) return false
  leaveCaret(view, column)
  return true
}
