import type {Reference} from "../../../editor/api"
import {normalizeWikiPath, wikiTargetPath} from "../../../editor/markdown/wiki/target"
import {
  encodeAddress,
  encodePathUri,
  errorFrom,
  failure,
  folderOf,
  isHiddenPath,
  isMarkdownNote,
  isOnForeignMachine,
  machineOf,
  resolveFileReference,
  samePath,
  splitAddress,
  unlessMissing,
} from "../../../packages/core"
import {showMessage} from "../../elements/feedback"
import {t} from "../../i18n"
import {enterText, fsApi, shellApi} from "../../services"
import {openFileByPath} from "../../stores"
import {linkScope} from "./link-scope"
import {askForPath} from "./question"
import {resolveReferenceTarget, sourceOf} from "./read-reference"

/** The document in which the user follows a link. */
export interface ReferencingDocument {
  /** Where it is now. */
  readonly path: string
  /** Whether the user still looks at it. */
  isCurrent(): boolean
  /** Goes to a heading or block of a document as soon as that shows. */
  goTo(path: string, fragment: string): void
}

const missing = (path: string) => new Error(t("ui.reference_missing", {path}))

function pathOf(source: string, address: string) {
  try {
    return resolveFileReference(source, address)
  } catch {
    throw missing(address)
  }
}

/** A new note must end up in the workspace, not where a link in it leads. */
async function assertCreationPath(root: string, path: string) {
  const folders = path.split("/").slice(0, -1)
  for (const [depth] of folders.entries()) {
    const status = await fsApi.stat(`${root}/${folders.slice(0, depth + 1).join("/")}`).catch(unlessMissing)
    if (!status) return
    if (status.isSymbolicLink) throw failure("noteThroughLink")
  }
}

async function createFile(root: string, path: string) {
  await assertCreationPath(root, path)
  const file = `${root}/${path}`
  for (const create of [() => fsApi.mkdir(folderOf(file), {recursive: true}), () => fsApi.create(file)]) {
    const result = await create()
    if (!result.success) throw errorFrom(result)
  }
  return file
}

/** Offers to make the note that a wiki link names. Answers its address. */
async function createNote(root: string, source: string, target: string): Promise<string | undefined> {
  const {path: written} = splitAddress(target)
  if (!written) return
  const folder = written.startsWith("/") ? "" : folderOf(source).slice(root.length)
  const path = normalizeWikiPath(`${folder}/${wikiTargetPath(written)}`)
  if (!path?.endsWith(".md") || isHiddenPath(path)) throw missing(written)
  if (!(await askForPath({title: t("ui.create_linked_note"), paths: [path], action: t("ui.create_note")})))
    return
  return encodePathUri(await createFile(root, path))
}

/** Finds the address that a wiki link means, with the user's help where there are several or none. */
async function addressOfWikiLink(source: string, target: string): Promise<string | undefined> {
  const {root} = linkScope()
  if (!root) return
  const {
    status,
    href,
    anchorStatus,
    candidates = [],
  } = await resolveReferenceTarget(source, {target, syntax: "wiki"})
  if (status === "unresolved") return createNote(root, source, target)
  if (status === "ambiguous") {
    const chosen = await askForPath({title: t("ui.choose_link_target"), paths: candidates})
    const {fragment} = splitAddress(target)
    return (
      chosen &&
      encodePathUri(`${root}/${chosen}`) + (fragment === undefined ? "" : `#${encodeAddress(fragment)}`)
    )
  }
  if (anchorStatus === "conflict") showMessage("warning", t("ui.block_id_conflict"))
  if (anchorStatus === "unresolved") showMessage("warning", t("ui.heading_not_found"))
  return href
}

/** A machine learns who looks for a file there, so the user decides whether to visit one that the note names. */
async function mayVisit(path: string, source: string): Promise<boolean> {
  if (!isOnForeignMachine(path, [source, linkScope().root])) return true
  const answer = await askForPath({
    title: t("ui.foreign_machine", {machine: machineOf(path)!}),
    text: t("ui.foreign_machine_hint"),
    paths: [path],
    action: t("ui.foreign_machine_visit"),
    isDangerous: true,
  })
  return answer !== undefined
}

/** Follows a link: in the browser, to another file, or to a place in this one. */
export async function openReference(document: ReferencingDocument, {target, syntax, sourceHref}: Reference) {
  if (syntax === "markdown" && /^(?:(?:https?|mailto|tel):|\/\/)/i.test(target))
    return shellApi.openExternal(target.replace(/^\/\//, "https://"))
  const start = document.path
  const hasLeft = () => !document.isCurrent() || document.path !== start
  const source = sourceOf(start, sourceHref)
  const address = syntax === "wiki" ? await addressOfWikiLink(source, target) : target
  if (address === undefined || hasLeft()) return
  const path = pathOf(source, address)
  const {fragment} = splitAddress(address)
  if (!samePath(path, start)) {
    if (!(await mayVisit(path, source)) || hasLeft()) return
    if (!(await fsApi.exists(path))) throw missing(path)
    if (hasLeft()) return
    const open = () => openFileByPath(path)
    // Who follows a link to a note goes on there, with the keyboard too.
    await (isMarkdownNote(path) && !fragment ? enterText(path, {open}) : open())
  }
  if (fragment) document.goTo(path, fragment)
}
