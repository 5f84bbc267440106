import {type DocumentFacts, failure, isAtOrBelow, isDocumentDirty, pathKey} from "../../../packages/core"
import {failureText} from "../../i18n"
import type {DocumentsApi} from "../../services"

/** A document as the close dialog shows it. */
export type DocumentEntry = DocumentFacts & {
  /** Why its last save failed. */
  error?: string
}

/** What the user wants for each document, by its id. */
export interface CloseDecision {
  save: string[]
  discard: string[]
  saveAs?: string[]
}

/** How the user is asked about a document. */
interface Questions {
  ask(document: DocumentEntry): Promise<CloseDecision | undefined>
  /** Shows the document that the question is about. */
  activate(path: string): Promise<void>
  pickSaveAsPath(path: string): Promise<string | null | undefined>
}

type ClosingApi = Pick<DocumentsApi, "freeze" | "list" | "versions" | "save" | "saveAs" | "discard">

function isConcerned({path, writable, writerId}: DocumentFacts, paths?: string[]) {
  if (writable === false || writerId === null) return false
  if (!paths) return true
  const key = pathKey(path)
  return paths.some(concerned => isAtOrBelow(key, pathKey(concerned)))
}

/** Whether this window holds unsaved edits, at or under the paths or anywhere. */
export async function hasUnsavedDocuments(
  documents: Pick<DocumentsApi, "list">,
  paths?: string[],
): Promise<boolean> {
  return (await documents.list()).some(document => isConcerned(document, paths) && isDocumentDirty(document))
}

/**
 * Settles the unsaved documents of this window one at a time. The host takes no edits meanwhile; the caller
 * resumes them.
 * @param options `autoSave`: ask only about files that are missing, were changed outside or can't be saved
 * @returns false when the user cancelled
 */
export async function promptUnsavedDocuments(
  documents: ClosingApi,
  ask: Questions["ask"],
  activate: Questions["activate"],
  pickSaveAsPath: Questions["pickSaveAsPath"],
  paths?: string[],
  {autoSave = false} = {},
): Promise<boolean> {
  await documents.freeze()
  const questions = {ask, activate, pickSaveAsPath}
  const concerned = (await documents.list()).filter(document => isConcerned(document, paths))
  for (const {documentId} of concerned)
    if (!(await settle(documents, documentId, questions, autoSave))) return false
  return true
}

async function settle(
  documents: ClosingApi,
  documentId: string,
  {ask, activate, pickSaveAsPath}: Questions,
  autoSave: boolean,
): Promise<boolean> {
  let error: string | undefined
  let savesQuietly = autoSave
  for (;;) {
    // Other windows and programs may have changed it since the last question.
    const document = (await documents.list()).find(listed => listed.documentId === documentId)
    if (!document || document.writable === false || !isDocumentDirty(document)) return true
    const inConflict = document.resourceState === "conflict"
    const expectedDisk = inConflict ? (await documents.versions(documentId)).disk : undefined
    let decision: CloseDecision | undefined
    if (savesQuietly && document.resourceState === "present") decision = {save: [documentId], discard: []}
    else {
      await activate(document.path)
      decision = await ask({...document, error})
    }
    savesQuietly = false
    if (!decision) return false
    try {
      if (decision.saveAs?.includes(documentId)) {
        const path = await pickSaveAsPath(document.path)
        if (!path) continue
        await documents.saveAs(documentId, path, true) // the dialog has asked
        return true
      }
      if (decision.discard.includes(documentId))
        return (await documents.discard(documentId, {skipConfirm: true})) !== null
      if (!decision.save.includes(documentId)) return false
      const result = await documents.save(documentId, inConflict, expectedDisk, true)
      if (result.status === "saved" || result.status === "unchanged") return true
      error = failureText(result)
    } catch (cause) {
      error = failureText(cause)
    }
  }
}

/** Drops unsaved edits at or under the paths, or all of this window's. */
export async function discardDirtyDocuments(
  documents: Pick<DocumentsApi, "list" | "discard">,
  paths?: string[],
): Promise<void> {
  for (const document of await documents.list()) {
    if (!isConcerned(document, paths) || !isDocumentDirty(document)) continue
    if (!(await documents.discard(document.documentId, {skipConfirm: true})))
      throw failure("notDiscarded", document.path)
  }
}
