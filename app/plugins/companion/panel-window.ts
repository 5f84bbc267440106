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
  .companion-view { position: absolute; inset: 0; display: flex; flex-direction: column }
  .companion-view[hidden] { display: none }
`

/** Lets the user carry the panel by its upper edge, where nothing else is to be pressed. */
function makeDraggable(area: HTMLElement) {
  const {dragCompanionPanel: drag} = desktopExperienceApi
  area.addEventListener("pointerdown", event => {
    const {target, clientX, clientY, button, isPrimary, pointerId} = event
    const isEmpty = !(target as Element).closest(interactive)
    if (button !== 0 || !isPrimary || clientY > DRAG_STRIP || !isEmpty) return
    event.preventDefault()
    area.setPointerCapture(pointerId)
    drag("start", clientX, clientY)
  })
  area.addEventListener("pointermove", ({pointerId}) => area.hasPointerCapture(pointerId) && drag("move"))
  area.addEventListener("lostpointercapture", () => drag("stop"))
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
  makeDraggable(area)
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
