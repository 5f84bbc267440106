/*
 * Puts at most one source-mode editor into the pane, for the document that the pane's state names.
 * Each change set goes to that document's session, then into `state.text`, then to `onEdited`.
 * Tearing the editor down stores its state under the document's path, and the next mount there
 * takes it back, so `destroy` has to run before `state.sessionPath` or `state.text` move to
 * another document.
 */
import {createQzEditor, type EditorSnapshot, type QzEditor} from "../../../editor/api"
import {pathKey} from "../../../packages/core"
import {useThemeStore} from "../../stores"
import {editorPreferenceSnapshot, markdownFileOptions} from "../repository/editor-options"
import type {PaneContext} from "./pane-context"

const MAX_SNAPSHOTS = 6
/** Undo history and caret of a source view come back within this time, in milliseconds. */
const SNAPSHOT_LIFETIME = 120_000

interface SourceSnapshot {
  state: EditorSnapshot
  text: string
}

/** The Markdown source of the bound document, as an editor of its own. */
export function createSourceEditor(pane: PaneContext, onEdited: () => void) {
  const {state, sessions} = pane
  const snapshots = new Map<string, SourceSnapshot>()
  let expiry: ReturnType<typeof setTimeout> | undefined
  let editor: QzEditor | undefined

  function mount() {
    const element = pane.sourceHost.value
    const path = state.sessionPath
    const document = path && sessions.find(sessions.state(path)?.documentId ?? "")
    if (!element || !document || editor) return
    const created = createQzEditor({
      ...markdownFileOptions({
        ...editorPreferenceSnapshot(),
        autocompletion: true,
        selectionMenu: false,
        sourceLineNumbers: true,
      }),
      element,
      mode: "source",
      documentId: document.state.documentId,
      content: state.text,
      readOnly: state.isReadOnly,
      theme: useThemeStore().editorTheme,
      onChangeSet(changes) {
        // Change sets of an editor that was destroyed or replaced are dropped.
        if (editor !== created || pane.isUnmounted) return
        try {
          document.editChanges(changes)
        } catch (error) {
          pane.report(error)
          // Thrown on to the calling editor; `state.text` and autosave stay untouched by the
          // refused edit.
          throw error
        }
        state.text = document.text
        onEdited()
      },
    })
    editor = created
    const snapshot = snapshots.get(pathKey(path))
    snapshots.delete(pathKey(path))
    // A history fits only the text it was taken from, so a changed text or another document id
    // starts afresh.
    if (snapshot?.text === state.text && snapshot.state.documentId === created.documentId)
      created.restoreState(snapshot.state)
  }

  function remember(path: string, snapshot: SourceSnapshot) {
    // Setting a known key would keep its old place in the map; deleting it first makes it the
    // newest.
    snapshots.delete(pathKey(path))
    snapshots.set(pathKey(path), snapshot)
    // With seven keys the slice holds the first one; with six or fewer it is empty.
    for (const oldest of [...snapshots.keys()].slice(0, -MAX_SNAPSHOTS)) snapshots.delete(oldest)
    clearTimeout(expiry)
    expiry = setTimeout(() => snapshots.clear(), SNAPSHOT_LIFETIME)
  }

  function destroy(keepSnapshot = true) {
    if (editor && keepSnapshot && state.sessionPath && !state.isLarge)
      remember(state.sessionPath, {state: editor.saveState(), text: state.text})
    editor?.destroy()
    editor = undefined
  }

  return {
    mount,
    destroy,
    current: () => editor,
    /** Shows a text that changed elsewhere. */
    show(text: string) {
      editor?.synchronizeContent(text)
    },
    dispose() {
      destroy(false)
      clearTimeout(expiry)
      snapshots.clear()
    },
  }
}

export type SourceEditor = ReturnType<typeof createSourceEditor>
