/** Tells in a place that its drawing is on the way. */
export function showWaiting(place: HTMLElement, text: string) {
  const status = document.createElement("div")
  status.className = "qz-diagram-loading"
  status.setAttribute("role", "status")
  status.textContent = text
  place.append(status)
  return status
}
