import {type EditorView, type PluginValue, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import {isComposing, setDragging, tableAround, visualModeFacet} from "../../syntax"
import {tableSelectionRanges} from "../widget-registries"
import {isFar, type Point, pointOf} from "./snapping"
import {tablePositionAtPoint} from "./table-position"

/** What selects by itself until the pointer leaves it: a table, or the line below the last block. */
const islands = "[data-qz-table], .qz-virtual-tail"

interface Press {
  point: Point
  /** Where it began, if not in text. */
  island?: Element
  anchor?: number
  hasLeft: boolean
}

/**
 * What all editors of the page paint their selected cells with. Its rule stands in the style sheets: a style element of
 * its own would have the browser style the whole page anew with each editor.
 */
const HIGHLIGHT = "qz-table-cells"

function sharedHighlight(): Highlight {
  const highlight = CSS.highlights.get(HIGHLIGHT) ?? new Highlight()
  CSS.highlights.set(HIGHLIGHT, highlight)
  return highlight
}

/**
 * Selections between text and the cells of tables, and those that begin in the empty line at the end. Also paints what is
 * selected in cells. The framework's own selection steps over tables as a whole.
 */
class TableCrossing implements PluginValue {
  private readonly stop = new AbortController()
  private press?: Press
  private painted: Range[] = []

  constructor(private readonly view: EditorView) {
    const {signal} = this.stop
    const window = view.dom.ownerDocument.defaultView!
    view.dom.addEventListener("pointerdown", event => this.begin(event), {capture: true, signal})
    // After the framework, which listens to the page.
    window.addEventListener("mousemove", event => this.move(event), {signal})
    // The browser would drag what is selected in a table.
    view.dom.addEventListener("dragstart", event => this.press?.island && event.preventDefault(), {signal})
    for (const type of ["pointerup", "pointercancel", "blur"])
      window.addEventListener(type, () => this.end(), {signal})
  }

  private begin(event: PointerEvent) {
    const {view} = this
    const target = event.target as Element
    const island = target.closest(islands) ?? undefined
    const hasOtherModifier = event.ctrlKey || event.metaKey || event.altKey
    this.press = undefined
    // In the small editors of cells and the last line, the one around them selects.
    if (island && !view.contentDOM.contains(island)) return
    if (event.button !== 0 || hasOtherModifier || !view.state.facet(visualModeFacet)) return
    if (isComposing(view.state) || target.closest("button, input, .qz-column-resize")) return
    const point = pointOf(event)
    const isTable = island?.matches("[data-qz-table]")
    if (event.shiftKey) return isTable && this.extendInto(island!, event)
    const anchor = isTable ? tablePositionAtPoint(view, point) : view.state.doc.length
    if (!island || anchor !== undefined) this.press = {point, island, anchor, hasLeft: false}
  }

  /** Selects from the caret in the text into a table. */
  private extendInto(island: Element, event: PointerEvent) {
    const {view} = this
    const point = pointOf(event)
    const head = tablePositionAtPoint(view, point)
    if (head === undefined || view.dom.ownerDocument.activeElement !== view.contentDOM) return
    const {anchor} = view.state.selection.main
    this.press = {point, island, anchor, hasLeft: true}
    // The cell would take the keyboard.
    event.stopPropagation()
    view.dom.addEventListener("mousedown", press => press.preventDefault(), {capture: true, once: true})
    view.dispatch({selection: {anchor, head}, userEvent: "select.pointer"})
  }

  private move(event: MouseEvent) {
    const {view, press} = this
    if (!press || !(event.buttons & 1) || !isFar(press.point, event)) return
    const {island} = press
    const point = pointOf(event)
    const inTable = tablePositionAtPoint(view, point)
    if (!island && inTable === undefined) return
    if (island && !press.hasLeft) {
      const under = view.dom.ownerDocument.elementFromPoint(point.x, point.y)
      if (under && island.contains(under)) return
      island.dispatchEvent(new Event("qz-table-cross-selection"))
      view.dispatch({effects: setDragging.of(true)})
      view.focus()
    }
    press.hasLeft = true
    const anchor = island ? press.anchor! : view.state.selection.main.anchor
    const head = inTable ?? view.posAtCoords(point, false)
    view.dispatch({selection: {anchor, head}, userEvent: "select.pointer"})
  }

  private end() {
    const {press} = this
    this.press = undefined
    if (!press?.hasLeft) return
    // The click that follows would open a cell.
    const swallow = (event: Event) => event.stopPropagation()
    this.view.dom.addEventListener("click", swallow, {capture: true, once: true})
    setTimeout(() => this.view.dom.removeEventListener("click", swallow, true))
  }

  update({selectionSet, docChanged, viewportChanged, view}: ViewUpdate) {
    if (!selectionSet && !docChanged && !viewportChanged) return
    view.requestMeasure({key: this, read: () => undefined, write: () => this.paint()})
  }

  private paint() {
    const {view} = this
    const {from, to} = view.state.selection.main
    const ranges = from < to ? tableSelectionRanges(view, from, to) : []
    // The caret would stand beside the whole table.
    view.dom.toggleAttribute("data-qz-selects-cells", ranges.length > 0)
    this.highlight(ranges)
  }

  private highlight(ranges: Range[]) {
    if (!ranges.length && !this.painted.length) return
    const highlight = sharedHighlight()
    for (const range of this.painted) highlight.delete(range)
    for (const range of ranges) highlight.add(range)
    this.painted = ranges
  }

  destroy() {
    this.stop.abort()
    this.highlight([])
  }
}

/** Whether what is selected begins or ends in a table, whose elements the browser would tear when something is composed. */
function endsInTable({state}: EditorView) {
  const {from, to, empty} = state.selection.main
  return !empty && !state.readOnly && Boolean(tableAround(state, from) ?? tableAround(state, to))
}

export const tableCrossing = ViewPlugin.fromClass(TableCrossing, {
  eventHandlers: {
    compositionstart(_event, view) {
      if (endsInTable(view)) view.dispatch(view.state.replaceSelection(""), {userEvent: "delete.selection"})
      return false
    },
  },
})
