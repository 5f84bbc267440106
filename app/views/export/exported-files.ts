import type {Reference} from "../../../editor/api"
import {isOnForeignMachine, pictureType, resolveFileReference, workspaceRootFor} from "../../../packages/core"
import {t} from "../../i18n"
import {exportApi, fsApi, linksApi} from "../../services"
import {linkScope} from "../references/link-scope"
import {askForPath} from "../references/question"

/*
 * Which files an export may carry away. A note from elsewhere can name any file of this computer, and an export is
 * there to be handed out.
 */

/** The file that a reference in a document leads to, as on the page. None on another machine, which isn't asked unseen. */
export const findFile = (source: string, target: string, syntax: Reference["syntax"] = "markdown") =>
  linksApi.resolve(linkScope(), {source, target, syntax})

function isDrawing(bytes: Uint8Array) {
  const start = String.fromCharCode(...bytes.subarray(0, 64))
  if (!/^(?:\xef\xbb\xbf)?\s*</.test(start)) return false
  const text = new TextDecoder().decode(bytes)
  const {documentElement: root} = new DOMParser().parseFromString(text, "image/svg+xml")
  return root.localName === "svg" && root.namespaceURI === "http://www.w3.org/2000/svg"
}

/** A picture that a page may hold. Nothing for any other file, whatever its name says. */
export async function readPicture(documentPath: string, address: string): Promise<Blob | undefined> {
  const {path} = await findFile(documentPath, address)
  if (path === undefined) {
    const places = [documentPath, linkScope().root]
    if (isOnForeignMachine(resolveFileReference(documentPath, address), places)) return
    throw new Error(t("ui.export_file_missing"))
  }
  const bytes = new Uint8Array(await fsApi.readBinaryFile(path))
  const type = pictureType(bytes) ?? (isDrawing(bytes) ? "image/svg+xml" : undefined)
  return type ? new Blob([bytes], {type}) : undefined
}

/** The files that an archive may hold. Those from outside the workspace are shown to the user, who decides. */
export async function packedFiles(documentPath: string, paths: string[]): Promise<string[]> {
  const workspace = workspaceRootFor(documentPath, linkScope().root, [])
  const outside = await exportApi.filesOutside(workspace, paths)
  if (!outside.length) return paths
  const agreed = await askForPath({
    title: t("ui.export_outside"),
    text: t("ui.export_outside_hint"),
    paths: outside,
    action: t("ui.export_outside_pack"),
    refusal: t("ui.export_outside_leave"),
  })
  return agreed === undefined ? paths.filter(path => !outside.includes(path)) : paths
}
