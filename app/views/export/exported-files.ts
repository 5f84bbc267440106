import type {Reference} from "../../../editor/api"
import {
  isOnForeignMachine,
  pictureType,
  resolveFileReference,
  splitAddress,
  workspaceRootFor,
} from "../../../packages/core"
import type {LinkTarget} from "../../../packages/core/channels/links"
import {t} from "../../i18n"
import {exportApi, fsApi, linksApi} from "../../services"
import {linkScope} from "../references/link-scope"
import {askForPath} from "../references/question"

/*
 * Which files an export may carry away. A note from elsewhere can name any file of this computer, and an export is
 * there to be handed out.
 */

/**
 * Finds the files that references in a document lead to, as on the page. None on another machine, which isn't asked unseen.
 * A long note names some files thousands of times: each is looked for once, without the place in it.
 */
export function createFileFinder(source: string) {
  const found = new Map<string, Promise<LinkTarget>>()
  return (written: string, syntax: Reference["syntax"] = "markdown") => {
    const target = syntax === "wiki" ? written : splitAddress(written).path
    const key = `${syntax} ${target}`
    const answer = found.get(key) ?? linksApi.resolve(linkScope(), {source, target, syntax})
    found.set(key, answer)
    return answer
  }
}

export type FindFile = ReturnType<typeof createFileFinder>

function isDrawing(bytes: Uint8Array) {
  const start = String.fromCharCode(...bytes.subarray(0, 64))
  if (!/^(?:\xef\xbb\xbf)?\s*</.test(start)) return false
  const text = new TextDecoder().decode(bytes)
  const {documentElement: root} = new DOMParser().parseFromString(text, "image/svg+xml")
  return root.localName === "svg" && root.namespaceURI === "http://www.w3.org/2000/svg"
}

/** A picture that a page may hold. Nothing for any other file, whatever its name says. */
export async function readPicture(
  documentPath: string,
  address: string,
  findFile: FindFile,
): Promise<Blob | undefined> {
  const {path} = await findFile(address)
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
