/** Tells the application of a failure that the editor has no place to show. */
export const reportError = (root: Element, error: unknown) =>
  root.dispatchEvent(new CustomEvent("qz-editor-error", {bubbles: true, detail: error}))
