/*
 * Shows the text of a footnote in a tooltip while the pointer is on its mark, or once a click has
 * put the caret behind it. Listeners on the content, the page and the window lead to show, place,
 * hideSoon or hide, which share the mark, one timer and the held position. A set mark means that
 * the tooltip is open. A set held position means that it stays when the pointer leaves, until the
 * caret moves off, the document changes or a press lands elsewhere.
 */
import {type EditorView, type PluginValue, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {elementOf, isElement} from "../../page-nodes"
import {refreshVisualEffect} from "../../syntax"
import {editorTexts} from "../../texts"
import {selectFromWidget} from "../widgets/pointer"
import {placeTooltip} from "./place"

/** Milliseconds in which the pointer can get from a mark to its footnote. */
const grace = 100

const markAt = (target: EventTarget | null) =>
  isElement(target) ? target.closest<HTMLElement>("[data-qz-footnote-label]") : null

/** Opens a footnote where its mark stands: under the pointer, and after a click while the caret stays at the mark. */
class FootnoteTooltip implements PluginValue {
  /**
   * Aborting it takes off the listeners on the content, the page and the window, which outlive the
   * tooltip. Those on the tooltip itself need no signal, since they go with the element.
   */
  private readonly stop = new AbortController()
  private readonly tooltip = document.createElement("div")
  private mark?: HTMLElement
  private timer?: ReturnType<typeof setTimeout>
  /** The caret's position while a click keeps the footnote open. */
  private heldAt?: number

  constructor(
    private readonly view: EditorView,
    private readonly editor: EditorWith<"currentVisualDocument" | "isReadOnly" | "parser" | "preferences">,
  ) {
    const {tooltip, stop} = this
    const {signal} = stop
    tooltip.className = "qz-footnote-tooltip"
    tooltip.contentEditable = "false"
    tooltip.dataset.qzEditorUi = "true"
    tooltip.setAttribute("role", "tooltip")
    tooltip.addEventListener("mousedown", event => event.stopPropagation())
    // Reaching the tooltip within the 100 ms cancels the hiding that began when the pointer left
    // the mark.
    tooltip.addEventListener("mouseenter", () => clearTimeout(this.timer))
    tooltip.addEventListener("mouseleave", () => this.hideSoon())
    // A link of the document would take the window along.
    tooltip.addEventListener("click", event => {
      if ((event.target as Element).closest("a")) event.preventDefault()
    })
    const {contentDOM} = view
    contentDOM.addEventListener("mouseover", event => this.onOver(markAt(event.target)), {signal})
    contentDOM.addEventListener("mouseout", event => this.onOut(event), {signal})
    contentDOM.addEventListener("click", event => this.onClick(event), {signal})
    const capture = {capture: true, signal}
    const page = view.dom.ownerDocument
    const window = page.defaultView!
    page.addEventListener("pointerdown", event => this.onPress(event.target as Node), capture)
    window.addEventListener("scroll", () => this.place(), capture)
    window.addEventListener("resize", () => this.place(), capture)
  }

  private onOver(mark: HTMLElement | null) {
    if (mark) this.show(mark)
  }

  /**
   * A mouseout also comes when the pointer moves between elements inside the mark, which doesn't
   * count as leaving. When it leaves the window, relatedTarget is null, contains answers false and
   * the hiding begins.
   */
  private onOut({target, relatedTarget}: MouseEvent) {
    const mark = markAt(target)
    if (mark && !mark.contains(relatedTarget as Node | null)) this.hideSoon()
  }

  private onClick(event: MouseEvent) {
    const mark = markAt(event.target)
    if (!mark) return
    event.preventDefault()
    event.stopPropagation()
    const {view, editor} = this
    if (editor.isReadOnly()) return this.show(mark)
    // The position right behind the source of the mark: with the label "1" at position 10, "[^1]"
    // has four characters, so the caret goes to 14.
    const end = view.posAtDOM(mark) + `[^${mark.dataset.qzFootnoteLabel}]`.length
    selectFromWidget(view, end)
    view.dispatch({effects: refreshVisualEffect.of()})
    const {node} = view.domAtPos(end, -1)
    // Set after the selection has moved: that move can run update, which hides a footnote held
    // elsewhere and clears its position. The mark is looked up anew because the refresh may have
    // replaced its element.
    this.heldAt = end
    this.show(markAt(elementOf(node)) ?? mark)
  }

  private onPress(target: Node) {
    if (this.mark && !this.mark.contains(target) && !this.tooltip.contains(target)) this.hide()
  }

  /**
   * The timer is cleared before the early return, so that coming back to the same mark keeps its
   * tooltip open.
   */
  private show(mark: HTMLElement) {
    clearTimeout(this.timer)
    if (mark === this.mark) return
    const {editor, tooltip, view} = this
    const label = mark.dataset.qzFootnoteLabel
    const footnote = editor.currentVisualDocument()?.footnotes.find(each => each.label === label)
    const {missingFootnote} = editorTexts(editor.preferences.locale).surface
    this.mark = mark
    tooltip.innerHTML = editor.parser.html(footnote?.content ?? missingFootnote)
    view.dom.append(tooltip)
    this.place()
  }

  private place() {
    if (this.mark) placeTooltip(this.tooltip, this.mark.getBoundingClientRect())
  }

  private hideSoon() {
    clearTimeout(this.timer)
    if (this.heldAt === undefined) this.timer = setTimeout(() => this.hide(), grace)
  }

  /**
   * Clears the timer too, as a late one would close a tooltip opened meanwhile for another mark.
   */
  private hide() {
    clearTimeout(this.timer)
    this.mark = this.heldAt = undefined
    this.tooltip.remove()
  }

  /**
   * Without a held position, moves of the caret don't matter. With one, even a selection that ends
   * there closes the footnote, as it isn't empty.
   */
  update({docChanged, state}: ViewUpdate) {
    if (!this.mark) return
    const {main} = state.selection
    const isHeld = main.empty && main.head === this.heldAt
    if (docChanged || (this.heldAt !== undefined && !isHeld)) this.hide()
  }

  destroy() {
    this.stop.abort()
    this.hide()
  }
}

export const footnoteTooltip = (
  editor: EditorWith<"currentVisualDocument" | "isReadOnly" | "parser" | "preferences">,
) => ViewPlugin.define(view => new FootnoteTooltip(view, editor))
