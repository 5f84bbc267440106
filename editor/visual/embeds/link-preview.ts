/*
 * Opens a floating preview below a link once the pointer has rested on it, and closes it after the
 * pointer has left both. One timer serves the pending opening and the pending closing, so the two
 * can't be due at once. `open` puts the element into the page's body and lets `mountLiveEmbed`
 * fill it, while `place` moves it again on scrolling, resizing, new content and view updates. What
 * ends a preview goes through `close`, which may run at any moment, even with nothing shown.
 */
import {type EditorView, type PluginValue, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import {isLocalReference} from "../../../packages/core"
import type {EditorContext} from "../../context"
import {isSyntaxEnabled} from "../../markdown"
import {readReferenceAttributes} from "../../references"
import {visualModeFacet} from "../../syntax"
import {placeBelow} from "../../window-place"
import {mountLiveEmbed} from "./live-embed"

/** Milliseconds that the pointer rests on a link before its preview opens, and is gone before it closes. */
const openingPause = 180
const closingPause = 120
/** Pixels between link and preview. */
const gap = 6

const links = "[data-qz-wiki], .qz-link[data-href], a[href]"
const withoutPreview = "code, pre, .qz-wiki-literal, [data-qz-editor-ui]"

/** The part of the window in which an element can be seen. */
function visibleBand(element: Element) {
  // Starts with the whole window and is narrowed by each ancestor that clips: in a window 800
  // high, a scroller from 100 to 600 leaves 100 to 600. If the two don't overlap, top ends up
  // greater than bottom.
  let [top, bottom] = [0, element.ownerDocument.defaultView!.innerHeight]
  for (let at: Element | null = element; at; at = at.parentElement) {
    if (!/auto|scroll|hidden|clip/.test(getComputedStyle(at).overflowY)) continue
    const box = at.getBoundingClientRect()
    top = Math.max(top, box.top)
    bottom = Math.min(bottom, box.bottom)
  }
  return {top, bottom}
}

interface Preview {
  link: Element
  element: HTMLElement
  documentId: string
  stop(): void
}

/** Shows what a link leads to while the pointer is on it. */
class LinkPreview implements PluginValue {
  private link?: Element
  /** The link's own tooltip, which would lie over the preview. */
  private title: string | null = null
  private shown?: Preview
  /** The text has changed since the pointer last moved: what comes under it then isn't pointed to. */
  private isWritten = false
  private timer?: ReturnType<typeof setTimeout>
  private readonly stop = new AbortController()

  constructor(
    private readonly view: EditorView,
    private readonly editor: EditorContext,
  ) {
    const {signal} = this.stop
    view.dom.addEventListener("pointerover", event => this.onOver(event), {signal})
    view.dom.addEventListener("pointermove", event => this.onMove(event), {signal})
    view.dom.addEventListener("pointerout", event => this.onOut(event), {signal})
    view.dom.addEventListener("pointerdown", () => this.close(), {signal})
    const window = view.dom.ownerDocument.defaultView!
    // Scroll events of inner elements don't bubble, so only capturing lets the window hear of
    // them.
    window.addEventListener("scroll", () => this.place(), {signal, capture: true, passive: true})
    window.addEventListener("resize", () => this.place(), {signal})
  }

  /**
   * Asked when the pointer arrives, when the pause is over and at view updates, because the mode,
   * the syntax options or the link's attributes may have changed in between.
   */
  private canPreview(link: Element): boolean {
    const {editor, view} = this
    const reference = readReferenceAttributes(link)
    if (!reference || !view.state.facet(visualModeFacet) || link.closest(withoutPreview)) return false
    if (reference.syntax === "wiki") return isSyntaxEnabled(editor.syntaxOptions, "extended", "wiki_links")
    return isLocalReference(reference.target)
  }

  private onOver({target, buttons}: PointerEvent) {
    const link = (target as Element).closest(links)
    // Whoever drags selects text.
    if (!link || buttons || this.isWritten) return
    if (link === this.link) return clearTimeout(this.timer)
    if (!this.canPreview(link)) return
    // Must come before the new link is stored: it gives the previous link its title back and stops
    // its timer.
    this.close()
    this.link = link
    this.title = link.getAttribute("title")
    link.removeAttribute("title")
    this.timer = setTimeout(() => this.open(link), openingPause)
  }

  /**
   * A link that came under a resting pointer may already have had its pointerover, which was
   * ignored. The first real move therefore lifts the block and is handled as an arrival.
   */
  private onMove(event: PointerEvent) {
    if (!this.isWritten) return
    this.isWritten = false
    this.onOver(event)
  }

  private readonly onOut = ({relatedTarget}: PointerEvent) => {
    const next = relatedTarget as Node | null
    // Going to a child of the link or into the preview is not leaving. Outside the window there is
    // no related target, and `contains(null)` is false, so the closing starts.
    if (!this.link || this.link.contains(next) || this.shown?.element.contains(next)) return
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.close(), closingPause)
  }

  private open(link: Element) {
    const reference = readReferenceAttributes(link)
    // The link can have been redrawn or removed during the pause.
    if (!reference || !link.isConnected || !this.canPreview(link)) return this.close()
    const {editor, view} = this
    const element = document.createElement("div")
    // What themes say of documents holds here too.
    const look = [...view.dom.classList].filter(name => name.startsWith("qz-"))
    element.className = [...look, "markdown-body", "qz-wiki-preview"].join(" ")
    element.dataset.documentTheme = editor.theme
    element.dataset.qzEditorUi = "true"
    element.setAttribute("role", "tooltip")
    const title = document.createElement("div")
    title.className = "qz-wiki-preview-title"
    title.textContent = link.getAttribute("data-wiki-label") || link.textContent
    const body = document.createElement("div")
    body.className = "qz-wiki-preview-body"
    element.append(title, body)
    element.addEventListener("pointerenter", () => clearTimeout(this.timer))
    element.addEventListener("pointerleave", this.onOut)
    // Keeps a press on plain content from moving the focus out of the editor; links and buttons
    // still get theirs.
    element.addEventListener("mousedown", event => {
      if (!(event.target as Element).closest("a, button")) event.preventDefault()
    })
    view.dom.ownerDocument.body.append(element)
    // Content arrives later and changes the height, so each rendering places the preview anew. A
    // call before `shown` is set does nothing.
    const stop = mountLiveEmbed(editor, body, reference, () => this.place())
    this.shown = {link, element, documentId: editor.documentId, stop}
    this.place()
  }

  private place() {
    if (!this.shown) return
    const {link, element} = this.shown
    const box = link.getBoundingClientRect()
    const band = visibleBand(link)
    // Closes once the link is wholly out of sight: with a band from 100 to 600, a bottom edge at
    // 90 closes the preview, one at 110 keeps it.
    if (!link.isConnected || box.bottom < band.top || box.top > band.bottom) return this.close()
    placeBelow(element, box, gap)
  }

  private close() {
    clearTimeout(this.timer)
    this.shown?.stop()
    this.shown?.element.remove()
    // Needs `link`, so the title goes back before the fields are emptied.
    if (this.title !== null) this.link?.setAttribute("title", this.title)
    this.shown = this.link = undefined
  }

  update({docChanged}: ViewUpdate) {
    const {shown, editor} = this
    if (docChanged) {
      this.isWritten = true
      return this.close()
    }
    if (!shown) return
    // A preview belongs to the document it was opened in and doesn't outlive a switch to another.
    if (shown.documentId !== editor.documentId || !this.canPreview(shown.link)) return this.close()
    // When the text is drawn.
    queueMicrotask(() => this.place())
  }

  destroy() {
    this.stop.abort()
    // The preview lies in the page's body, outside the view, and a timer may still be running:
    // neither would end with the listeners.
    this.close()
  }
}

export const linkPreviewPlugin = (editor: EditorContext) =>
  ViewPlugin.define(view => new LinkPreview(view, editor))
