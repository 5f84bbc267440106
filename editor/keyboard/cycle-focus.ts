const stops = ":is(button, input, [tabindex='0']):not(:disabled)"

/** Moves the focus to the next element that takes it, or the previous one, and around at the ends. */
export function cycleFocus(container: HTMLElement, isBackward: boolean) {
  const elements = [...container.querySelectorAll<HTMLElement>(stops)].filter(
    element => element.getClientRects().length,
  )
  const current = elements.indexOf(container.ownerDocument.activeElement as HTMLElement)
  const next = current < 0 && isBackward ? -1 : current + (isBackward ? -1 : 1)
  const element = elements.at(next % elements.length)
  element?.focus()
  if (element instanceof HTMLInputElement) element.select()
}

/** The Tab key stays in a dialog: behind its end nobody would hear what is typed. No key reaches what lies below. */
export function keepKeysWithin(dialog: HTMLElement) {
  dialog.addEventListener("keydown", event => {
    event.stopPropagation()
    if (event.key !== "Tab" || event.ctrlKey || event.altKey || event.metaKey) return
    event.preventDefault()
    cycleFocus(dialog, event.shiftKey)
  })
}
