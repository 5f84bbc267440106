/**
 * Runs in documents that our pages show in frames with a process of their own: the browser's reader for PDF files, pages
 * that may do nothing. Whoever has clicked there still means our page with keys that would make the browser act.
 */

import type {GuardReport} from "../../windows/guard-report"
import {isBrowserCommand} from "./browser-keys"
import {onUnused} from "./unused-events"

/** Installed by the shell for this world only. */
declare const shellReport: (text: string) => void

onUnused(
  "keydown",
  event => event.isTrusted && isBrowserCommand(event),
  event => {
    event.preventDefault()
    const {key, code, keyCode, location, repeat, ctrlKey, shiftKey, altKey, metaKey} = event
    const pressed = {key, code, keyCode, location, repeat, ctrlKey, shiftKey, altKey, metaKey}
    shellReport(JSON.stringify({type: "frame-key", pressed} satisfies GuardReport))
  },
)
