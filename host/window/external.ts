import {errorMessage} from "../../packages/core"
import type {Desktop} from "../../shell"
import {isProgram} from "./programs"

/** Opens a web, mail or telephone address with the user's own program; anything else opens nothing. */
export function openExternal(desktop: Desktop, address: unknown) {
  if (typeof address !== "string") return
  if (!URL.canParse(address)) return console.warn("[window-open] Invalid external URL:", address)
  if (/^(?:https?|mailto|tel):$/.test(new URL(address).protocol))
    desktop.openAddress(address).catch(error => console.error(error))
}

/**
 * Opens a file with the user's own program for its kind, and a folder with the file manager. A program is shown in its
 * folder instead: "report.pdf.exe" may pass for a document. Answers the error's text, empty on success.
 */
export async function openFile(desktop: Pick<Desktop, "openPath" | "revealFile">, path: string) {
  if (!(await isProgram(path).catch(() => false))) return desktop.openPath(path)
  return desktop.revealFile(path).then(() => "", errorMessage)
}
