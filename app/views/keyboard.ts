/** Whether no control of the window has the keyboard: a document may take it. */
export function isKeyboardFree(): boolean {
  const {activeElement, body} = document
  return !activeElement || activeElement === body
}
