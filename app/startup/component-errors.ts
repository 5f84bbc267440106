import {nextTick} from "vue"
import {showNotice} from "../elements/feedback"
import {failureText, t} from "../i18n"
import {showFatalErrorOverlay} from "./overlays"

/** A broken part may fail again at each key. */
const told = new Set<string>()

/**
 * Tells the user of an error in a part of the window. Where there is a workspace, its text goes on beside the
 * broken part; without one, the window could not start.
 */
export async function tellComponentError(error: unknown) {
  await nextTick() // the workspace may be just appearing
  if (!document.querySelector(".workspace")) return showFatalErrorOverlay("[application render error]", error)
  const content = failureText(error)
  if (told.has(content)) return
  told.add(content)
  showNotice("error", {title: t("screens.start.part_failed"), content, duration: 10_000})
}
