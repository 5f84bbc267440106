import {createToastManager} from "reka-ui"

export type ToastKind = "success" | "info" | "warning" | "error"

/** Passing lines at the top of the window. */
export const messages = createToastManager()
/** Cards in the corner. */
export const notices = createToastManager()

/**
 * A passing line of text, for the outcome of something that the user just did.
 * @param duration in milliseconds
 */
export const showMessage = (kind: ToastKind, text: string, duration = kind === "error" ? 5000 : 3000) =>
  messages.add({title: text, status: kind, type: "foreground", duration})

export interface Notice {
  title: string
  content?: string
  /** Milliseconds; the notice stays longer while the pointer is over it. */
  duration: number
  action?: {label: string; run(): unknown}
}

/** A card in the corner, for what the user must not miss. */
export const showNotice = (kind: ToastKind, {title, content, duration, action}: Notice) =>
  notices.add({title, description: content, status: kind, duration, data: {action}})
