import Viewer from "viewerjs"
import "viewerjs/dist/viewer.css"
import {editorTexts} from "../../texts"

export interface ImageViewerOptions {
  /** Where the canvas is put. It fills the element. */
  element: HTMLElement
  src: string
  caption?: string
  locale?: string
  /** Called when the image can't be loaded or decoded. */
  onError?(): void
}

export interface ImageViewerCanvas {
  /** Handles a key press; for callers that keep the focus themselves. */
  keydown(event: KeyboardEvent): void
  destroy(): void
}

const actions = [
  "zoomIn",
  "zoomOut",
  "oneToOne",
  "reset",
  "rotateLeft",
  "rotateRight",
  "flipHorizontal",
  "flipVertical",
] as const

const toolbar = Object.fromEntries(actions.map(action => [action, true]))

/** The names of the toolbar's buttons. */
function viewerToolbarLabels(locale: string | undefined): Record<(typeof actions)[number], string> {
  const {viewer} = editorTexts(locale)
  return {...viewer, reset: viewer.fitToWindow}
}

const zoomStep = 0.2
const moveStep = 20

/** What keys do: the keys of the numeric keypad give the same characters. */
const keys: Readonly<Record<string, (viewer: Viewer) => void>> = {
  "+": viewer => viewer.zoom(zoomStep),
  "=": viewer => viewer.zoom(zoomStep),
  "-": viewer => viewer.zoom(-zoomStep),
  "0": viewer => viewer.reset(),
  ArrowLeft: viewer => viewer.move(-moveStep, 0),
  ArrowRight: viewer => viewer.move(moveStep, 0),
  ArrowUp: viewer => viewer.move(0, -moveStep),
  ArrowDown: viewer => viewer.move(0, moveStep),
}

/** An image that can be zoomed, turned, mirrored and moved. */
export function createImageViewerCanvas(options: ImageViewerOptions): ImageViewerCanvas {
  const {element, src, caption = "", locale, onError} = options
  const canvas = document.createElement("div")
  canvas.className = "qz-image-viewer-canvas"
  canvas.dataset.qzEditorUi = "true"
  canvas.tabIndex = 0
  canvas.setAttribute("role", "region")
  canvas.setAttribute("aria-label", caption || editorTexts(locale).viewer.image)
  const image = new Image()
  image.alt = caption
  image.addEventListener("error", () => onError?.())
  image.src = src
  canvas.append(image)
  element.append(canvas)

  const labelButtons = () => {
    for (const [action, label] of Object.entries(viewerToolbarLabels(locale))) {
      const name = action.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
      const button = canvas.querySelector<HTMLElement>(`.viewer-${name}`)
      if (!button) continue
      button.title = label
      button.setAttribute("aria-label", label)
    }
  }
  const viewer = new Viewer(image, {
    inline: true,
    button: false,
    navbar: false,
    title: false,
    keyboard: false,
    transition: false,
    fullscreen: false,
    minWidth: 0,
    minHeight: 0,
    toolbar,
    ready: labelButtons,
  })

  const keydown = (event: KeyboardEvent) => {
    const run = keys[event.key]
    if (!run || event.isComposing || event.keyCode === 229) return
    if (event.ctrlKey || event.metaKey || event.altKey) return
    run(viewer)
    event.preventDefault()
    event.stopPropagation()
  }
  canvas.addEventListener("keydown", keydown)
  // The viewer keeps the browser from it.
  canvas.addEventListener("pointerdown", () => canvas.focus({preventScroll: true}), {capture: true})

  // The viewer measures itself only when the window changes.
  let size = ""
  const observer = new ResizeObserver(([entry]) => {
    const {width, height} = entry!.contentRect
    const changed = size !== "" && size !== `${width} ${height}`
    size = `${width} ${height}`
    if (changed) window.dispatchEvent(new Event("resize"))
  })
  observer.observe(canvas)

  let destroyed = false
  return {
    keydown,
    destroy() {
      if (destroyed) return
      destroyed = true
      observer.disconnect()
      viewer.destroy()
      canvas.remove()
    },
  }
}
