import {companionDrag} from "./bridge"

const DRAG_DISTANCE = 4
const LARGEST_TILT = 4

/**
 * The pet looks at the pointer, and follows it when it is dragged. Answers whether the last press was a drag.
 * @param onHover runs when the pointer comes or goes
 */
export function followPointer(pet: HTMLElement, onHover: () => void): () => boolean {
  let press: {id: number; x: number; y: number} | undefined
  let isDragging = false
  let wasDragged = false
  let frame = 0

  const look = ({clientX, pointerType}: PointerEvent) => {
    if (pointerType === "touch") return
    const {left, width} = pet.getBoundingClientRect()
    const angle = ((clientX - left) / width - 0.5) * 8
    pet.style.setProperty("--look", `${Math.max(-LARGEST_TILT, Math.min(angle, LARGEST_TILT))}deg`)
  }
  const setHovered = (isHovered: boolean) => {
    pet.classList.toggle("hovered", isHovered)
    onHover()
  }
  const end = (event: PointerEvent) => {
    if (event.pointerId !== press?.id) return
    cancelAnimationFrame(frame)
    frame = 0
    press = undefined
    if (isDragging && event.type === "pointerup") companionDrag!.move()
    isDragging = false
    companionDrag!.stop()
    if (!pet.matches(":hover")) setHovered(false)
  }

  pet.addEventListener("pointerenter", event => {
    if (event.pointerType !== "touch") setHovered(true)
    look(event)
  })
  pet.addEventListener("pointerleave", () => press || setHovered(false))
  pet.addEventListener("pointermove", event => {
    if (!press) return look(event)
    if (event.pointerId !== press.id) return
    if (!isDragging && Math.hypot(event.clientX - press.x, event.clientY - press.y) < DRAG_DISTANCE) return
    isDragging = wasDragged = true
    frame ||= requestAnimationFrame(() => {
      frame = 0
      companionDrag!.move()
    })
  })
  pet.addEventListener("pointerdown", event => {
    wasDragged = false
    if (!companionDrag || event.button !== 0 || press) return
    press = {id: event.pointerId, x: event.clientX, y: event.clientY}
    pet.setPointerCapture(event.pointerId)
    companionDrag.start(event.clientX, event.clientY)
  })
  for (const name of ["pointerup", "pointercancel", "lostpointercapture"] as const)
    pet.addEventListener(name, end)
  return () => wasDragged
}
