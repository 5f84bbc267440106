import {EditorSelection} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {elementOf, isElement} from "../../page-nodes"
import {standsAlone} from "../../syntax"
import {liveBlocks} from "../live-blocks/live-block"
import {columnX, leaveCaret} from "./caret"

const blockWidgets = "[data-qz-live], .qz-hr"

/** Where the source of a widget stands that is drawn within a line. */
function rangeInLine(view: EditorView, widget: HTMLElement) {
  const parent = widget.parentElement!
  const index = Array.prototype.indexOf.call(parent.childNodes, widget)
  return {from: view.posAtDOM(widget), to: view.posAtDOM(parent, index + 1)}
}

/** Moves the focus into an embedded file that stands right beside the caret. */
export function enterEmbedBeside(view: EditorView, backward: boolean): boolean {
  const {head} = view.state.selection.main
  const embeds = view.contentDOM.querySelectorAll<HTMLElement>(".cm-line .qz-plugin-widget")
  const beside = Array.from(embeds).find(embed => rangeInLine(view, embed)[backward ? "to" : "from"] === head)
  return (beside && liveBlocks.get(beside)?.enter({fromBelow: backward})) ?? false
}

/**
 * The widget at the edge of a block that a key comes to: beside lines, or alone in one. Where text stands beside it, the
 * caret goes to the text.
 */
function widgetOf(view: EditorView, {from, to}: SyntaxNode, fromBelow: boolean): HTMLElement | undefined {
  const {node, offset} = fromBelow ? view.domAtPos(to, -1) : view.domAtPos(from, 1)
  const element = elementOf(node)
  for (const place of [
    element?.childNodes[offset],
    element?.childNodes[offset - 1],
    element?.closest(".cm-line"),
  ]) {
    if (!isElement(place)) continue
    const widget = place.matches(blockWidgets) ? place : place.querySelector<HTMLElement>(blockWidgets)
    const position = widget ? view.posAtDOM(widget) : -1
    if (!widget || position < from || position > to) continue
    const inLine = widget.closest(".cm-line") && rangeInLine(view, widget)
    if (!inLine || standsAlone(view.state, inLine.from, inLine.to)) return widget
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
  const widget = widgetOf(view, block, fromBelow)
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
