/*
 * Floats a typeset preview beside the inline formula that the caret stands in, in the document or
 * in a table's cell. Page events and editor updates go through showSoon(), which gathers them into
 * one show() per animation frame. That reads state and layout, then hides the tooltip, leaves it,
 * or fills and places it. While the tooltip stays up, its formula is typeset again only when the
 * source or the locale changes.
 */
import {EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import type {ParseError} from "katex"
import type {EditorContext, EditorWith} from "../context"
import {createPageElement, loadElement, type VKTooltip} from "../elements"
import {isSyntaxEnabled, typesetMath} from "../markdown"
import {isElement} from "../page-nodes"
import {enclosing, isComposing, visualModeFacet} from "../syntax"
import {editorTexts} from "../texts"
import {floatingHostOf} from "./floating"

/** The text that is being written in: the document's, or that of a table's cell. */
function writtenView({view}: EditorWith<"view">): EditorView | undefined {
  // A focused cell has an editor of its own inside this one's DOM, which is looked up from the
  // focused element. With the focus elsewhere there is no written text, and so no tooltip.
  if (view.hasFocus) return view
  const cell = view.dom.ownerDocument.activeElement
  const isCell = isElement(cell) && cell.matches(".qz-cell-input") && view.dom.contains(cell)
  return (isCell && EditorView.findFromDOM(cell)) || undefined
}

/** The formula between dollar signs that the caret stands in. */
function formulaAt({state}: EditorView) {
  const {head, empty} = state.selection.main
  if (!empty) return
  // Both sides of the caret are tried, so one at either edge of the formula still counts as in it.
  const formula = enclosing(state, head, -1, "InlineMath") ?? enclosing(state, head, 1, "InlineMath")
  // One dollar sign is cut off at each end: $x^2$ from 4 to 9 is sliced from 5 to 8, which gives
  // x^2.
  return (
    formula && {from: formula.from, to: formula.to, tex: state.sliceDoc(formula.from + 1, formula.to - 1)}
  )
}

/** A typeset formula, or what is wrong with it. */
function preview(tex: string, locale: string | undefined): HTMLElement {
  const element = document.createElement("div")
  element.className = "qz-inline-math-preview"
  try {
    element.innerHTML = typesetMath(tex, false, true)
  } catch (error) {
    const {rawMessage, position} = error as ParseError
    const {syntaxError, atPosition, atEnd} = editorTexts(locale).formulas
    // Positions count from 0 but are shown from 1: an error at 2 in a formula of five signs reads
    // as 3, while one at 5, or without a position, is said to be at the end.
    const isAtEnd = position === undefined || position >= tex.length
    const place = isAtEnd ? atEnd : atPosition.replace("{position}", String(position + 1))
    element.textContent = `${syntaxError} ${rawMessage} ${place}`
    element.classList.add("qz-formula-error")
  }
  return element
}

/** Shows the formula that is being written, beside its source. */
class MathTooltip implements PluginValue {
  private readonly stop = new AbortController()
  private tooltip?: VKTooltip
  private shown = ""
  private frame = 0
  private readonly window: Window

  constructor(
    private readonly view: EditorView,
    private readonly editor: EditorContext,
  ) {
    const page = view.dom.ownerDocument
    this.window = page.defaultView!
    // Scroll events don't bubble, so capturing is what lets the window hear those of inner
    // scrollers. The signal removes all listeners at once in destroy().
    const options = {capture: true, passive: true, signal: this.stop.signal}
    for (const type of ["selectionchange", "focusin", "focusout", "input"])
      page.addEventListener(type, this.showSoon, options)
    for (const type of ["scroll", "resize", "blur", "focus"])
      this.window.addEventListener(type, this.showSoon, options)
  }

  private readonly showSoon = () => {
    // A newer call replaces the frame still waiting, so a burst of events costs one show().
    this.window.cancelAnimationFrame(this.frame)
    this.frame = this.window.requestAnimationFrame(() => this.show())
  }

  private show() {
    const {editor, view} = this
    const isOff =
      editor.isReadOnly() || !view.state.facet(visualModeFacet) || !this.window.document.hasFocus()
    const written =
      isOff || !isSyntaxEnabled(editor.syntaxOptions, "extended", "math") ? undefined : writtenView(editor)
    // During a composition the tooltip is left just as it is, neither hidden nor redrawn.
    if (written && (written.composing || isComposing(view.state))) return
    const formula = written && formulaAt(written)
    // Each end is measured from the side within the formula, which matters where a line wraps
    // right at its edge.
    const [start, end] = formula
      ? [written!.coordsAtPos(formula.from, 1), written!.coordsAtPos(formula.to, -1)]
      : []
    const area = view.scrollDOM.getBoundingClientRect()
    // An end that isn't drawn has no coordinates. That hides the tooltip, as does a formula
    // scrolled wholly above or below the visible area.
    if (!formula || !start || !end || end.bottom < area.top || start.top > area.bottom) return this.hide()
    const {locale} = editor.preferences
    // The locale counts too, since error messages depend on it.
    const subject = JSON.stringify([formula.tex, locale])
    this.tooltip ??= this.create()
    if (subject !== this.shown) this.tooltip.replaceChildren(preview(formula.tex, locale))
    this.shown = subject
    // Ends on one row, say from 100 to 180, give a rectangle 80 wide. A wrapped formula takes the
    // full width of the area instead, as its last row may end left of where the first began.
    const isOneRow = Math.abs(start.top - end.top) < 2
    const left = isOneRow ? start.left : area.left
    this.place(
      new DOMRect(
        left,
        start.top,
        Math.max(1, (isOneRow ? end.left : area.right) - left),
        end.bottom - start.top,
      ),
    )
  }

  private create() {
    const {page, theme} = floatingHostOf(this.editor)
    const tooltip = createPageElement("vk-tooltip")
    tooltip.className = "qz-floating qz-inline-math-tooltip"
    tooltip.dataset.qzEditorUi = "true"
    tooltip.dataset.documentTheme = theme
    tooltip.setAttribute("role", "tooltip")
    // The caret stays where it is.
    tooltip.addEventListener("mousedown", event => event.preventDefault())
    page.body.append(tooltip)
    return tooltip
  }

  private async place(rect: DOMRect) {
    // The tooltip may be hidden during either wait, so the field is read anew after each.
    await loadElement("vk-tooltip")
    await this.tooltip?.attach({getBoundingClientRect: () => rect})
    if (this.tooltip) this.tooltip.hidden = false
  }

  private hide() {
    this.tooltip?.remove()
    this.tooltip = undefined
    // The next tooltip starts out empty, so even the same formula must count as new.
    this.shown = ""
  }

  update() {
    // CodeMirror allows no reading of the layout during an update, so measuring is left to the
    // next frame.
    this.showSoon()
  }

  destroy() {
    this.stop.abort()
    // A frame still waiting would run show() after the end and could put up a tooltip again.
    this.window.cancelAnimationFrame(this.frame)
    this.hide()
  }
}

export const mathTooltip = (editor: EditorContext) => ViewPlugin.define(view => new MathTooltip(view, editor))
