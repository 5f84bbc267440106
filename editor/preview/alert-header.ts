const sign = '<path d="M12 8v5"/><path d="M12 16.5h.01"/>'

/** The shapes of each type's icon in a square of 24 units. */
const shapes: Record<string, string> = {
  NOTE: '<circle cx="12" cy="12" r="9"/><path d="M12 11v5"/><path d="M12 7.5h.01"/>',
  TIP: '<path d="M9.5 18h5"/><path d="M10.5 21h3"/><path d="M8.7 14.6A6 6 0 1 1 15.3 14.6c-.6.5-.8 1-.8 1.9h-5c0-.9-.2-1.4-.8-1.9Z"/>',
  IMPORTANT: `<circle cx="12" cy="12" r="9"/>${sign}`,
  WARNING: `<path d="M10.6 4.4 2.8 18a1.6 1.6 0 0 0 1.4 2.4h15.6a1.6 1.6 0 0 0 1.4-2.4L13.4 4.4a1.6 1.6 0 0 0-2.8 0Z"/><path d="M12 9.5v4"/><path d="M12 17h.01"/>`,
  CAUTION: `<path d="M8.3 3h7.4L21 8.3v7.4L15.7 21H8.3L3 15.7V8.3Z"/>${sign}`,
}

/** Icon and name above an alert, in place of its mark. `type` is in upper case. */
export function createAlertHeader(type: string): HTMLElement {
  const header = document.createElement("span")
  header.className = "qz-alert-header"
  header.innerHTML = `<span class="qz-alert-icon"><svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.9" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shapes[type] ?? ""}</svg></span><span class="qz-alert-title">${type[0]}${type.slice(1).toLowerCase()}</span>`
  return header
}
