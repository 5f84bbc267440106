import {failureText, t} from "../i18n"
import {DocumentLoadError} from "../services"

/** Why a document could not be loaded, for the user. */
export function loadFailureText(error: unknown): string {
  if (!(error instanceof DocumentLoadError)) return failureText(error)
  const key = error.kind === "timeout" ? "ui.document_load_timeout" : "ui.document_load_blocked"
  return t(key, {seconds: error.seconds})
}
