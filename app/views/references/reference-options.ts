/*
 * Connects an editor to the files its document refers to: finding, previewing, suggesting,
 * picking, deleting and opening them. The document's path is read at call time, so the same
 * options keep working after the path changes. Failures of deleting and opening become messages
 * here, while those of the other calls reach the editor.
 */
import type {ReferenceOptions} from "../../../editor/api"
import {baseName, failure, parentFolder, relativeHref, toFilePath} from "../../../packages/core"
import {showMessage} from "../../elements/feedback"
import {failureText, t} from "../../i18n"
import {resolveEmbeddedFilePath} from "../../plugins/note-embeds/embedded-files"
import {dialogApi, documentsApi, fsApi} from "../../services"
import {FileNode, useFileTreeStore, usePluginMarketStore} from "../../stores"
import {onIndexRefresh} from "./link-scope"
import {openReference, type ReferencingDocument} from "./open-reference"
import {askForPath} from "./question"
import {readReferencePreview, resolveReferenceTarget, sourceOf} from "./read-reference"
import {suggestReferenceFiles} from "./suggest-files"

/** Lets the user choose a file that a document is to refer to. */
async function pickReferenceFile(document: string, markdownOnly: boolean) {
  const path = await dialogApi.selectFile(parentFolder(document))
  if (!path) return undefined
  // The case of the extension doesn't matter: "A.MD" passes, "a.txt" fails.
  if (markdownOnly && !/\.md$/i.test(path)) throw failure("chooseMarkdown")
  const content = markdownOnly ? await documentsApi.read(path) : undefined
  // An empty note still carries its content, "", because only undefined leaves the field out.
  return {href: relativeHref(document, path), title: baseName(path), ...(content !== undefined && {content})}
}

/** Deletes a plugin's file that a document embeds, when the user agrees. */
async function deleteEmbeddedFile(document: ReferencingDocument, src: string): Promise<boolean> {
  const path = resolveEmbeddedFilePath(document.path, src, usePluginMarketStore().supportedExtensions)
  // A folder fails here, before the user is asked anything.
  if (!(await fsApi.stat(path)).isFile) throw failure("referenceNoFile")
  const agreed = await askForPath({
    title: t("ui.delete_reference_file"),
    text: t("ui.delete_reference_file_hint"),
    paths: [path],
    action: t("ui.delete_reference_file_action"),
    isDangerous: true,
  })
  // The question can outlast the user's stay in the document, and an agreement given after leaving
  // it deletes nothing.
  if (!agreed || !document.isCurrent()) return false
  const node = FileNode.file(toFilePath(path))
  return (await useFileTreeStore().deleteNode(node)) !== "kept"
}

/** What an editor needs for the files that its document refers to. */
export const referenceOptions = (document: ReferencingDocument): ReferenceOptions => ({
  onReferenceChange: onIndexRefresh,
  onResolveReferenceTarget: (reference, signal) => resolveReferenceTarget(document.path, reference, signal),
  onResolveReference: (target, signal) =>
    resolveReferenceTarget(document.path, {target, syntax: "wiki"}, signal),
  async onReadReference(href, signal, syntax, sourceHref) {
    const source = sourceOf(document.path, sourceHref)
    // Without a syntax, the href is taken as an address and read directly; otherwise it has to be
    // resolved first.
    if (!syntax) return readReferencePreview(source, href, signal)
    const found = await resolveReferenceTarget(source, {target: href, syntax}, signal)
    // With several candidates none is read, and the link's own text serves as title.
    if (found.status === "ambiguous") return {title: href, kind: "file", status: found.status}
    const file = found.href === undefined ? null : await readReferencePreview(source, found.href, signal)
    // The resolution is spread last so that its href wins: "a.md#Part" replaces the preview's
    // "a.md", which has lost the fragment.
    return file && {...file, ...found}
  },
  onSuggestReferenceFiles: (query, signal, syntax) =>
    suggestReferenceFiles(document.path, query, signal, syntax),
  onDeleteReferenceFile: src =>
    deleteEmbeddedFile(document, src).catch(error => {
      // A failure is shown, then answered like a refusal.
      showMessage("error", failureText(error))
      return false
    }),
  onPickReferenceFile: markdownOnly => pickReferenceFile(document.path, markdownOnly),
  onOpenReference(target, syntax, sourceHref) {
    // Nobody awaits this promise, so its failures must be caught here.
    openReference(document, {target, syntax: syntax ?? "markdown", sourceHref}).catch(error => {
      console.error("Could not open file reference", error)
      showMessage("error", failureText(error))
    })
  },
})
