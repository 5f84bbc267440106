import {reactive, toRef} from "vue"
import {keyboardOf} from "../../../editor/keyboard"
import {
  baseName,
  childPath,
  type FilePath,
  hasCode,
  isAtOrBelow,
  isMarkdownNote,
  isPathWithin,
  parentFolder,
  toFilePath,
} from "../../../packages/core"
import type {FileResult} from "../../../packages/core/channels/files"
import {showMessage} from "../../elements/feedback"
import {failureText, t} from "../../i18n"
import {dialogApi, documentLifecycle, enterText, fsApi, textFingerprint} from "../../services"
import {
  clearDraft,
  FileNode,
  openFileByPath,
  useDocumentViewStateStore,
  useFileTreeStore,
  usePluginMarketStore,
  WorkspaceResult,
} from "../../stores"
import {copyWithUniqueName, createWithNumberedName, type FileItem, targetFolderFor} from "./file-operations"
import {endingOf, withEnding} from "./names"
import {copyPath, revealPath} from "./path-actions"

type Target = FileNode | null | undefined

/** What the file tree's menus and keys do. Every failure ends in one message; the folder watch updates the tree. */
export function useFileTreeActions() {
  const tree = useFileTreeStore()
  const market = usePluginMarketStore()
  const state = reactive({clipboard: null as {item: FileItem; mode: "copy" | "cut"} | null})
  const clipboard = toRef(state, "clipboard")

  const root = () => tree.workDir ?? toFilePath("")
  /** Where a node's folder has gone, the closest one around it that is still there. */
  function folderFor(node: Target) {
    const {treeManager} = tree
    let folder = targetFolderFor(node, root())
    while (treeManager && isPathWithin(folder, root()) && !treeManager.findNode(folder))
      folder = parentFolder(folder)
    return isPathWithin(folder, root()) ? folder : root()
  }
  const fail = (result: FileResult, fallback: string) => {
    if (result.success) return
    const {code} = result
    showMessage("error", failureText(code === "EEXIST" ? `${code}: ` : result) || fallback)
  }

  /** Moves inside the document lifecycle, so that open documents under the path are settled first. */
  async function move(source: FilePath, destination: FilePath): Promise<FileResult | undefined> {
    try {
      const result = await tree.moveNode(source, destination)
      return hasCode(result, "CANCELLED") ? undefined : result
    } catch {
      return undefined // the user kept the documents open; the lifecycle has told what there is to tell
    }
  }

  /** Saves what is open at or below a path; answers false when the user keeps something back. */
  const settle = (path: string) =>
    documentLifecycle
      .run("transfer", () => {}, [path])
      .then(
        () => true,
        () => false, // the lifecycle has told what there is to tell
      )

  /** Answers the entry that is to be named; none where one of its kind waits there already. */
  function newDraft(node: Target, kind: "file" | "dir", extension = "") {
    const dotted = extension && !extension.startsWith(".") ? `.${extension}` : extension
    const folder = folderFor(node)
    // A second click on the button asks for nothing new.
    const draft = tree.treeManager?.findDraftNode()
    if (draft?.draftMode === "create" && draft.draftKind === kind && isPathWithin(draft.path, folder)) return
    tree.revealPathInTree(folder)
    return tree.treeManager?.createDraftNodeWithOptions(folder, {
      kind,
      defaultName: kind === "file" ? `untitled${dotted}` : "",
      fileExtension: dotted || undefined,
    })
  }

  function rename(node: FileNode) {
    const draft = tree.treeManager?.markNodeAsRenameDraft(node.path)
    if (!draft) showMessage("error", t("ui.file_tree_rename_unavailable"))
    return draft
  }

  /** Answers whether the file or folder is gone. */
  async function remove(node: FileNode): Promise<boolean> {
    try {
      const removal = await tree.deleteNode(node)
      if (removal === "trashed") showMessage("success", t("ui.file_tree_trashed", {name: node.name}))
      return removal !== "kept"
    } catch (error) {
      showMessage("error", failureText(error) || t("ui.file_tree_delete_failed"))
      return false
    }
  }

  function take(node: FileNode, mode: "copy" | "cut") {
    state.clipboard = {item: {path: node.path, name: node.name, isDirectory: node.isDirectory}, mode}
    showMessage("success", mode === "copy" ? t("ui.file_tree_copied") : t("ui.file_tree_cut_done"))
  }

  async function paste(node: Target) {
    const taken = state.clipboard
    if (!taken) return showMessage("warning", t("ui.file_tree_nothing_to_paste"))
    const {item, mode} = taken
    const folder = folderFor(node)
    const destination = childPath(folder, item.name)
    if (mode === "cut" && destination === item.path)
      return showMessage("warning", t("ui.file_tree_target_must_differ"))
    if (item.isDirectory && isAtOrBelow(folder, item.path))
      return showMessage("warning", t("ui.file_tree_cannot_paste_into_child"))
    if (mode === "cut") {
      const result = await move(item.path, destination)
      if (!result) return
      if (!result.success) return fail(result, t("ui.file_tree_move_failed"))
      state.clipboard = null
      return showMessage("success", t("ui.file_tree_move_complete"))
    }
    // Notes that save by themselves are copied with the last words.
    if (documentLifecycle.autoSave() && !(await settle(item.path))) return
    const {path, result} = await copyWithUniqueName(item, folder)
    if (!result.success) {
      const isTaken = hasCode(result, "EEXIST")
      return fail(result, t(isTaken ? "ui.file_tree_copy_name_unavailable" : "ui.file_tree_paste_failed"))
    }
    showMessage(
      "success",
      path === destination
        ? t("ui.file_tree_paste_complete")
        : t("ui.file_tree_copied_as", {name: baseName(path)}),
    )
  }

  async function moveByDrag(dragNode: FileNode, targetNode: FileNode, inside: boolean) {
    const source = dragNode.path
    const folder = inside && targetNode.isDirectory ? targetNode.path : parentFolder(targetNode.path)
    if (folder === parentFolder(source)) return showMessage("warning", t("ui.file_tree_reorder_same_level"))
    if (dragNode.isDirectory && isAtOrBelow(folder, source))
      return showMessage("warning", t("ui.file_tree_cannot_move_into_child"))
    const result = await move(source, childPath(folder, dragNode.name))
    if (result && !result.success) fail(result, t("ui.file_tree_move_failed"))
  }

  async function moveTo(node: FileNode) {
    const folder = await dialogApi.selectDir(parentFolder(node.path))
    if (!folder) return
    const source = node.path
    const destination = childPath(folder, node.name)
    if (destination === source) return showMessage("warning", t("ui.file_tree_target_must_differ"))
    const result = await move(source, destination)
    if (!result) return
    if (!result.success) return fail(result, t("ui.file_tree_move_failed"))
    if (state.clipboard?.mode === "cut" && state.clipboard.item.path === source) state.clipboard = null
    showMessage("success", t("ui.file_tree_move_complete"))
  }

  function reveal(node: Target) {
    if (node) return revealPath(node.path)
    if (!tree.treeManager) return showMessage("error", t("ui.file_tree_no_workspace"))
    return revealPath(root(), {opensFolder: true})
  }

  /** Reads the folder again; answers whether that went well. */
  async function refresh(): Promise<boolean> {
    if ((await tree.refreshTree()) !== WorkspaceResult.SUCCESS) {
      showMessage("error", t("ui.file_tree_refresh_failed"))
      return false
    }
    if (state.clipboard?.mode === "cut" && !tree.treeManager?.findNode(state.clipboard.item.path))
      state.clipboard = null
    showMessage("success", t("ui.file_tree_refresh_complete"))
    return true
  }

  // ---------------------------------------------------------------- drafts

  function cancelDraft(node: FileNode) {
    if (node.draftMode === "rename") clearDraft(node)
    else tree.treeManager?.clearDraftNode()
  }

  async function submitRename(node: FileNode, source: FilePath, name: string) {
    // Leaving the name as it was is no rename.
    const result =
      name === baseName(source) ? undefined : await move(source, childPath(parentFolder(source), name))
    if (result && !result.success) {
      console.error("draft submit failed", result.message, result.code)
      fail(result, t("ui.file_tree_rename_failed"))
      return
    }
    clearDraft(node)
    return node
  }

  const initialContent = (path: string) =>
    market.getCreateFileInitialContent(/\.[^./]*$/.exec(path)?.[0].toLowerCase() ?? "")

  /** Opens a note that was just made, with the caret in it. */
  async function openNewNote(path: string) {
    const content = initialContent(path)
    useDocumentViewStateStore().set(path, {
      contentDigest: textFingerprint(content),
      hasSelection: true,
      selection: {anchor: content.length, head: content.length},
      scroll: {},
      updatedAt: Date.now(),
    })
    try {
      await enterText(path, {open: () => openFileByPath(path)})
    } catch (error) {
      console.error("Could not open newly created file", error)
    }
  }

  async function submitNew(node: FileNode, name: string): Promise<FileNode | undefined> {
    const isDirectory = node.draftKind === "dir"
    // Between a draft and its folder there is a name that no entry has.
    const folder = parentFolder(parentFolder(node.path))
    // Who has named a note writes on at once.
    if (!isDirectory && isMarkdownNote(name)) keyboardOf(document).ask()
    const created = await createWithNumberedName(name, isDirectory, candidate => {
      const path = childPath(folder, candidate)
      return isDirectory ? fsApi.mkdir(path) : fsApi.create(path, initialContent(path))
    })
    if (!created.result.success) {
      console.error("draft submit failed", created.result.message, created.result.code)
      keyboardOf(document).refuse()
      fail(created.result, t("ui.file_tree_create_failed"))
      return
    }
    tree.treeManager?.clearDraftNode()
    const path = childPath(folder, created.name)
    if (isDirectory) return FileNode.folder(path)
    if (isMarkdownNote(path)) await openNewNote(path)
    return FileNode.file(path)
  }

  /** Answers the new or renamed entry. Without one the draft is still there, and the user knows why. */
  async function submitDraft(node: FileNode, name: string): Promise<FileNode | undefined> {
    const source = node.draftMode === "rename" ? node.originalPath : null
    const ending = source ? endingOf(baseName(source)) : (node.draftFileExtension ?? "")
    const fullName = node.draftKind === "dir" ? name : withEnding(name, ending, market.isSupportedFile)
    return source ? submitRename(node, source, fullName) : submitNew(node, fullName)
  }

  return {
    clipboard,
    folderFor,
    newDraft,
    rename,
    remove,
    take,
    paste,
    moveByDrag,
    moveTo,
    copyPath: (node: FileNode) => copyPath(node.path),
    reveal,
    refresh,
    cancelDraft,
    submitDraft,
  }
}
