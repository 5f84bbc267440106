import type {DocumentState, FilePath} from "../../../packages/core"
import {notices, showNotice} from "../../elements/feedback"
import {t} from "../../i18n"
import {documentsApi, fsApi} from "../../services"
import {useFileTreeStore} from "../../stores"
import {saveKeys} from "../../views"

const NOTICE_TIME = 10_000

/** What the user has been told of a document. Its text may be long, and isn't kept for longer than its tab. */
interface ToldState extends Pick<DocumentState, "resourceState"> {
  isWrittenElsewhere: boolean
}

/** Another window has the document to write; a file that is no text is locked in all of them. */
const isWrittenElsewhere = ({writable, isLossy}: DocumentState) => writable === false && !isLossy

/** Keeps the file tree and its tabs in step with documents that are deleted, restored and renamed. */
export function followDocumentStates(): void {
  const tree = useFileTreeStore()
  const lastStates = new Map<string, ToldState>()
  const missingNotices = new Map<string, string>()

  function markPath(state: DocumentState) {
    if (!state.pendingCreation) {
      const tab = tree.findTab(state.path)
      if (tab?.createOnSave) tab.createOnSave = undefined
    }
    if (state.resourceState === "missing") tree.discardDeletedPath(state.path)
    else tree.restorePath(state.path)
    if (state.previousPath && state.previousPath !== state.path) tree.restorePath(state.previousPath)
  }

  function tellUser(state: DocumentState, last: ToldState | undefined) {
    // The window holds a document for a while after its tab was closed.
    const hasTab = tree.findTab(state.path) !== undefined
    const isNews = hasTab && last?.resourceState !== "missing" && !tree.isBeingDeleted(state.path)
    if (state.resourceState === "missing" && isNews)
      missingNotices.set(
        state.documentId,
        showNotice("warning", {
          title: t("ui.document_missing_title"),
          content: `${state.path}\n${t("ui.document_missing_detail", {keys: saveKeys})}`,
          duration: NOTICE_TIME,
        }),
      )
    // Version control takes files away and brings them back.
    const outdated = state.resourceState !== "missing" && missingNotices.get(state.documentId)
    if (outdated) {
      notices.close(outdated)
      missingNotices.delete(state.documentId)
    }
    if (isWrittenElsewhere(state) && !last?.isWrittenElsewhere)
      showNotice("info", {
        title: t("ui.document_read_only_title"),
        content: `${state.path}\n${t("ui.document_read_only")}`,
        duration: NOTICE_TIME,
      })
  }

  /** A document got another path. After "save as" the old file is still there and keeps its place in the tree. */
  async function followRename(from: FilePath, to: FilePath) {
    tree.followMove(from, to, await fsApi.exists(from).catch(() => false))
  }

  documentsApi.onChange((state: DocumentState) => {
    // The window has just released it.
    if (state.writerId === null) return
    markPath(state)
    tellUser(state, lastStates.get(state.documentId))
    const {resourceState} = state
    lastStates.set(state.documentId, {resourceState, isWrittenElsewhere: isWrittenElsewhere(state)})
    if (state.previousPath && state.previousPath !== state.path) followRename(state.previousPath, state.path)
  })
}
