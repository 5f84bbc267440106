/*
 * Shows a size chooser below a button and hands the confirmed numbers of rows and columns to the
 * caller. Each opening has its own AbortController, held in `stop`; aborting it removes the
 * chooser and the listeners on document and window. The chooser's element is loaded first, then
 * filled from the table's grid, rendered while hidden, and placed.
 */
import {loadElement, type TableSize} from "../../elements"
import type {TableView} from "../../visual"
import {placeInWindow} from "../../window-place"

const gap = 4

/** A popover in which the user chooses how many rows and columns a table has. */
export function sizePopover(table: TableView, choose: (rows: number, columns: number) => void) {
  const {dom, editor, signal} = table
  let stop: AbortController | undefined

  const close = () => stop?.abort()

  async function open(button: HTMLElement) {
    close()
    const current = new AbortController()
    stop = current
    await loadElement("vk-table-sizer")
    if (current.signal.aborted || signal.aborted) return
    const {height, width} = table.model.grid
    const sizer = document.createElement("vk-table-sizer")
    Object.assign(sizer, {initialRowNum: height, initialColNum: width, row: height, col: width})
    sizer.locale = editor.preferences.locale
    sizer.className = "qz-table-sizer"
    sizer.style.visibility = "hidden"
    dom.append(sizer)
    // Runs synchronously within close(), so an earlier opening has emptied `stop` before open()
    // stores the new controller there.
    current.signal.addEventListener("abort", () => {
      sizer.remove()
      stop = undefined
    })
    await sizer.updateComplete
    const page = dom.ownerDocument
    const view = page.defaultView!
    const {left, bottom} = button.getBoundingClientRect()
    placeInWindow(sizer, left, bottom + gap)
    sizer.style.visibility = ""

    // Scroll events of inner elements don't bubble: without capture the window would miss them.
    const options = {signal: current.signal, capture: true}
    sizer.addEventListener("confirm", event => {
      const {row, col} = (event as CustomEvent<TableSize>).detail
      close()
      choose(row, col)
    })
    // The cell may still have the keyboard.
    page.addEventListener(
      "keydown",
      event => {
        if (event.key !== "Escape") return
        event.stopPropagation()
        close()
      },
      options,
    )
    view.addEventListener("scroll", close, options)
    view.addEventListener("resize", close, options)
    page.addEventListener(
      "pointerdown",
      event => {
        const path = event.composedPath()
        // A press on the button is left to toggle(): closed here already, the popover would be
        // opened again by the same click.
        if (!path.includes(sizer) && !path.includes(button)) close()
      },
      options,
    )
  }

  return {
    close,
    toggle(button: HTMLElement) {
      if (stop) close()
      else void open(button)
    },
  }
}
