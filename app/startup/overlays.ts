/** Milliseconds in which the boot overlay fades; its styles are part of the page. */
const FADE = 220

/** The page's own overlay, or an empty one where a page has none. */
export function ensureBootOverlay(): HTMLElement {
  const existing = document.getElementById("boot-overlay")
  if (existing) return existing
  const overlay = document.createElement("div")
  overlay.id = "boot-overlay"
  overlay.role = "status"
  overlay.ariaLabel = "Folivant is starting"
  document.body.append(overlay)
  return overlay
}

export function removeBootOverlay() {
  const overlay = ensureBootOverlay()
  overlay.classList.add("is-leaving")
  setTimeout(() => overlay.remove(), FADE)
}

const fatalStyle: Partial<CSSStyleDeclaration> = {
  position: "fixed",
  inset: "0",
  zIndex: "999999",
  margin: "0",
  padding: "24px",
  overflow: "auto",
  whiteSpace: "pre-wrap",
  background: "#fff1f0",
  color: "#8c1d18",
  font: "12px/1.5 ui-monospace, Menlo, Consolas, monospace",
}

const describe = (error: unknown) =>
  error instanceof Error ? `${error.name}: ${error.message}\n${error.stack ?? ""}` : String(error)

/** Covers the window with an error that it cannot go on from. */
export function showFatalErrorOverlay(title: string, error: unknown) {
  console.error(title, error)
  let overlay = document.getElementById("fatal-error-overlay")
  if (!overlay) {
    overlay = document.createElement("pre")
    overlay.id = "fatal-error-overlay"
    Object.assign(overlay.style, fatalStyle)
    document.body.append(overlay)
  }
  overlay.textContent = `${title}\n\n${describe(error)}`
}
