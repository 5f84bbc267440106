/** Whether neither a control of the window nor an open dialog has the keyboard: a document may take it. */
export function isKeyboardFree(): boolean {
  const {activeElement, body} = document
  return (!activeElement || activeElement === body) && !document.querySelector(".wb-dialog")
}
