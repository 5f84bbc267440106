import type {Edges} from "../../../packages/core/channels/companion"
import {desktopExperienceApi} from "../../services"
import {mirrorLook} from "./mirror-look"

/** Height of the strip by which the panel is carried. */
const DRAG_STRIP = 40

const interactive =
  "button, a[href], input, textarea, select, label, summary, [role=button], [role=menuitem], [contenteditable]:not([contenteditable=false])"

const panelStyle = `
  html, body { height: 100%; margin: 0; overflow: hidden }
  .companion-chat {
    --plugin-panel-header-actions-width: 28px;
    position: relative;
    height: 100%;
    background: var(--app-right-bg, #f5f4f8);
    color: var(--app-font-color, #24292f);
  }
  /* The window has neither frame nor shadow. */
  .companion-chat::after {
    content: "";
    position: absolute;
    z-index: 2;
    inset: 0;
    border: 1px solid var(--wb-line-strong, #d8d4e0);
    pointer-events: none;
  }
  .companion-edge { position: absolute; min-width: 5px; min-height: 5px }
  .companion-view { position: absolute; inset: 0; display: flex; flex-direction: column }
  .companion-view[hidden] { display: none }
`

/** Lets the user carry the panel, or some of its edges, by an element. */
function makeDraggable(area: HTMLElement, canDrag: (event: PointerEvent) => boolean, edges?: Edges) {
  const {dragCompanionPanel: drag} = desktopExperienceApi
  area.addEventListener("pointerdown", event => {
    const {clientX, clientY, button, isPrimary, pointerId} = event
    if (button !== 0 || !isPrimary || !canDrag(event)) return
    event.preventDefault()
    event.stopPropagation()
    area.setPointerCapture(pointerId)
    drag("start", clientX, clientY, edges)
  })
  area.addEventListener("pointermove", ({pointerId}) => area.hasPointerCapture(pointerId) && drag("move"))
  area.addEventListener("lostpointercapture", () => drag("stop"))
}

/** The upper edge, where nothing else is to be pressed. */
const isDragStrip = ({target, clientY}: PointerEvent) =>
  clientY <= DRAG_STRIP && !(target as Element).closest(interactive)

/** The window has no frame to be resized by: its edges and corners are elements. */
function addEdges(area: HTMLElement) {
  const sides = [-1, 0, 1] as const
  for (const x of sides)
    for (const y of sides) {
      if (!x && !y) continue
      const edge = area.ownerDocument.createElement("i")
      edge.className = "companion-edge"
      const [left, right] = [x > 0 ? "auto" : "0", x < 0 ? "auto" : "0"]
      const [top, bottom] = [y > 0 ? "auto" : "0", y < 0 ? "auto" : "0"]
      edge.style.inset = `${top} ${right} ${bottom} ${left}`
      edge.style.cursor = x && y ? (x === y ? "nwse-resize" : "nesw-resize") : x ? "ew-resize" : "ns-resize"
      // Corners lie over the edges that they end.
      edge.style.zIndex = x && y ? "4" : "3"
      makeDraggable(edge, () => true, {x, y})
      area.append(edge)
    }
}

export interface PanelWindow {
  readonly closed: boolean
  /** An empty place for a view, not shown yet. */
  createView(): HTMLElement
  /** Shows one of the views in place of the one before. */
  showView(view: HTMLElement, title: string): void
  close(): void
}

/** Opens the window that the host has reserved under a name; undefined when it doesn't allow it. */
export function openCompanionWindow(name: string, onClosed: () => void): PanelWindow | undefined {
  const child = window.open("about:blank", name, "popup")
  if (!child) return undefined
  const {document: page} = child
  const stopMirror = mirrorLook(page)
  const style = page.createElement("style")
  style.textContent = panelStyle
  page.head.append(style)
  const area = page.createElement("main")
  area.className = "companion-chat"
  page.body.replaceChildren(area)
  makeDraggable(area, isDragStrip)
  addEdges(area)
  child.addEventListener("pagehide", () => {
    stopMirror()
    onClosed()
  })
  let shown: HTMLElement | undefined
  return {
    get closed() {
      return child.closed
    },
    createView() {
      const view = page.createElement("div")
      view.className = "companion-view"
      view.hidden = true
      area.append(view)
      return view
    },
    showView(view, title) {
      page.title = title
      if (view === shown) return
      if (shown) shown.hidden = true
      view.hidden = false
      shown = view
    },
    close: () => child.close(),
  }
}
