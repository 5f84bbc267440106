/*
 * Turns a press on a file tab into a drag and reports where the tab was let go: at another place
 * in the row, or outside the window. A press only arms window listeners; the floating copy and the
 * cursor change come once the pointer has moved far enough. Moves then recompute a drop target and
 * draw the mark beside it, and the release hands the last target to a callback, so the order of
 * tabs is not changed here. Release, cancel, Escape and unmounting all go through the shared
 * endDrag, which undoes what the press set up.
 */
import {onBeforeUnmount, type Ref, ref} from "vue"
import type {FileNode} from "../../stores"
import {type DropTarget, dropTargetAt, withinGroup} from "./drop-target"

/** A press turns into a drag after this way, in pixels. */
const THRESHOLD = 5

interface TabDragOptions {
  /** The row of tabs; each file tab carries its path in `data-tab-path`. */
  strip: Ref<HTMLElement | null>
  order(): string[]
  isPinned(path: string): boolean
  onReorder(moving: string, target: DropTarget): void
  onLeaveWindow(file: FileNode, screenX: number, screenY: number): void
}

/**
 * The borders count as outside: in a window 800 wide, x = 0 and x = 800 are out, 799 is in.
 */
const isOutside = ({clientX: x, clientY: y}: PointerEvent) =>
  x <= 0 || y <= 0 || x >= innerWidth || y >= innerHeight

/** Drags a file tab along the row or out of the window. */
export function useTabDrag({strip, order, isPinned, onReorder, onLeaveWindow}: TabDragOptions) {
  const draggedPath = ref<string>()
  /** Swallows the click that ends a drag. */
  let justDragged: string | undefined
  // Holds the teardown of the current press and does nothing between presses, so it can be called
  // at any time.
  let endDrag = () => {}

  const tabs = () => [...(strip.value?.querySelectorAll<HTMLElement>("[data-tab-path]") ?? [])]

  function findTarget(event: PointerEvent, moving: string): DropTarget | undefined {
    const row = strip.value?.getBoundingClientRect()
    // Four pixels of slack: a row from 40 to 76 still accepts a pointer at 36 or 80.
    if (!row || isOutside(event) || event.clientY < row.top - 4 || event.clientY > row.bottom + 4)
      return undefined
    const boxes = tabs().map(tab => {
      const {left, right} = tab.getBoundingClientRect()
      return {path: tab.dataset.tabPath!, left, right}
    })
    const hit = dropTargetAt(event.clientX, boxes)
    if (!hit || hit.path === moving) return undefined
    const target = withinGroup(hit, moving, order(), isPinned)
    // Keeping to the group can shift the target to the moving tab itself, so this is checked again
    // after the hit.
    return target?.path === moving ? undefined : target
  }

  function press(event: PointerEvent, file: FileNode) {
    if (draggedPath.value || event.button !== 0 || event.pointerType === "touch") return
    const tab = event.currentTarget as HTMLElement
    const box = tab.getBoundingClientRect()
    // Keeps the copy under the same spot of the pointer: pressed at 130 on a tab starting at 100,
    // the grip is 30, and a pointer at 200 puts the copy at 170.
    const grip = {x: event.clientX - box.left, y: event.clientY - box.top}
    const controller = new AbortController()
    // One signal removes all four listeners at once.
    const options = {signal: controller.signal, capture: true}
    const cursors = [document.body.style.cursor, document.documentElement.style.cursor] as const
    let preview: HTMLElement | undefined
    let target: DropTarget | undefined
    const indicator = document.createElement("div")
    indicator.className = "tab-drop-indicator"

    const start = () => {
      draggedPath.value = justDragged = file.path
      // Capture keeps the moves coming after the pointer has left the window.
      tab.setPointerCapture(event.pointerId)
      preview = tab.cloneNode(true) as HTMLElement
      preview.classList.remove("active")
      preview.classList.add("tab-preview")
      preview.querySelector(".tab-close")?.remove()
      preview.removeAttribute("data-tab-path")
      preview.style.width = `${box.width}px`
      document.body.append(preview)
      document.body.classList.add("qz-tab-dragging")
      document.body.style.cursor = document.documentElement.style.cursor = "grabbing"
    }

    const showTarget = () => {
      const beside = target && tabs().find(candidate => candidate.dataset.tabPath === target!.path)
      if (!beside || !target) return indicator.remove()
      const {left, right, top, height} = beside.getBoundingClientRect()
      // For a tab from 100 to 220 the mark stands at 219 when dropping after it, at 99 before it.
      indicator.style.left = `${(target.after ? right : left) - 1}px`
      indicator.style.top = `${top + 2}px`
      indicator.style.height = `${Math.max(16, height - 4)}px`
      document.body.append(indicator)
    }

    const move = (pointer: PointerEvent) => {
      if (pointer.pointerId !== event.pointerId) return
      if (!preview) {
        // A way of 3 across and 4 down is exactly 5 and starts the drag; 2 and 4 is about 4.5 and
        // doesn't.
        if (Math.hypot(pointer.clientX - event.clientX, pointer.clientY - event.clientY) < THRESHOLD) return
        start()
      }
      preview!.style.transform = `translate(${pointer.clientX - grip.x}px, ${pointer.clientY - grip.y}px)`
      target = findTarget(pointer, file.path)
      showTarget()
    }

    endDrag = () => {
      // Replaced first, so that a second call finds nothing to undo.
      endDrag = () => {}
      controller.abort()
      indicator.remove()
      if (!preview) return
      preview.remove()
      if (tab.hasPointerCapture(event.pointerId)) tab.releasePointerCapture(event.pointerId)
      document.body.classList.remove("qz-tab-dragging")
      document.body.style.cursor = cursors[0]
      document.documentElement.style.cursor = cursors[1]
      draggedPath.value = undefined
      // After the click that the same release produces.
      setTimeout(() => {
        justDragged = undefined
      })
    }

    const release = (pointer: PointerEvent) => {
      if (pointer.pointerId !== event.pointerId) return
      const hasMoved = preview !== undefined
      const dropped = target
      // The teardown precedes the callbacks, which therefore run with the copy gone and
      // `draggedPath` cleared.
      endDrag()
      if (!hasMoved) return
      if (isOutside(pointer)) onLeaveWindow(file, pointer.screenX, pointer.screenY)
      else if (dropped) onReorder(file.path, dropped)
    }

    addEventListener("pointermove", move, options)
    addEventListener("pointerup", release, options)
    // A cancelled pointer and Escape end the drag without calling back, so the order stays.
    addEventListener("pointercancel", pointer => pointer.pointerId === event.pointerId && endDrag(), options)
    addEventListener("keydown", key => key.key === "Escape" && endDrag(), options)
  }

  onBeforeUnmount(() => endDrag())

  return {
    draggedPath,
    press,
    /** Whether this click belongs to a drag that just ended. */
    swallowsClick(path: string) {
      const swallowed = justDragged === path
      if (swallowed) justDragged = undefined
      return swallowed
    },
  }
}
