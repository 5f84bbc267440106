import {nextTick, onBeforeUnmount, onMounted, shallowReactive, watch} from "vue"
import {createQzCodeEditor, type QzCodeEditor} from "../../../editor/code/editor"
import {keyboardOf} from "../../../editor/keyboard"
import type {ChangeBatch} from "../../../packages/core"
import {failureText, t} from "../../i18n"
import {
  DocumentLoadError,
  DocumentLoadGuard,
  documentLifecycle,
  fsApi,
  PluginDocument,
  type PreparationReason,
  setCurrentDocumentText,
} from "../../services"
import {useEditorPreferencesStore, useFileTreeStore, useThemeStore} from "../../stores"
import {failedPaths, markPending} from "../document-marks"
import {loadFailureText} from "../load-failure"
import {saveUnsavedCopy} from "../recovery/unsaved-copy"
import {codeEditorStateCache} from "./code-editor-state-cache"

/** Loading that is over sooner shows no message, in milliseconds. */
const QUIET_LOADING = 200

/** Bytes that may take a second more: a long log is no file that hangs. */
const BYTES_PER_SECOND = 10_000_000

export interface CodeDocumentListener {
  /** Every change at once, or without changes: the text has become another one. */
  onText(changes?: ChangeBatch[]): void
  /** The document shows, or shows again. */
  onReady(): void
  onError(error: unknown): void
  /** A place in the text is asked for: something else may stand before it. */
  onReveal(): void
}

/** Binds one text file to one code editor: loads it, hands over every edit, and saves it. */
export function useCodeDocument(
  path: string,
  element: () => HTMLElement,
  isActive: () => boolean,
  listener: CodeDocumentListener,
) {
  const state = shallowReactive({
    isLoading: true,
    showsLoading: false,
    isWritable: true,
    /** An operation holds the document; nothing may be typed. */
    isFrozen: false,
    /** The load was ended because it took too long, now or the last time. */
    isBlocked: false,
    error: "",
  })
  let editor: QzCodeEditor | undefined
  let document!: PluginDocument
  let guard: DocumentLoadGuard | undefined
  let pendingLoad: Promise<void> = Promise.resolve()
  let isUnmounted = false

  /** As the host has it now: the file may have been renamed. */
  const currentPath = () => document.client.state?.path ?? path
  const isOpen = () => Boolean(document.client.state)

  function fail(error: unknown) {
    const problem = {
      present: "",
      conflict: t("ui.conflict_external_change"),
      missing: t("ui.document_missing_title"),
    }
    state.error = problem[document.client.state?.resourceState ?? "present"] || failureText(error)
    listener.onError(error)
  }

  // ------------------------------------------------------------------------------ loading

  function load(isForced = false) {
    guard?.cancel()
    document?.dispose()
    if (state.isBlocked) destroyEditor()
    Object.assign(state, {error: "", isLoading: true, isBlocked: false})
    const ownGuard = new DocumentLoadGuard(path, useEditorPreferencesStore().documentLoadTimeoutSeconds)
    guard = ownGuard
    const opened = createDocument(ownGuard)
    document = opened
    // Its answer comes before the text, and is no reason to fail.
    fsApi.stat(path).then(
      ({size}) => ownGuard.allowMore(Math.floor(size / BYTES_PER_SECOND)),
      () => {},
    )
    const timer = setTimeout(() => {
      state.showsLoading = true
    }, QUIET_LOADING)
    const isCurrent = () => !isUnmounted && guard === ownGuard
    pendingLoad = ownGuard
      .run(() => opened.open(path), isForced)
      .then(() => void failedPaths.delete(path))
      .catch(error => {
        if (!isCurrent()) return
        state.error = loadFailureText(error)
        failedPaths.add(path)
        if (error instanceof DocumentLoadError) {
          state.isBlocked = true
          opened.dispose()
        } else listener.onError(error)
      })
      .finally(() => {
        clearTimeout(timer)
        if (isCurrent()) Object.assign(state, {isLoading: false, showsLoading: false})
      })
  }

  function createDocument(ownGuard: DocumentLoadGuard) {
    const created: PluginDocument = new PluginDocument({
      changed(text, isWritable) {
        if (isUnmounted || ownGuard.signal.aborted) return
        ownGuard.check()
        show(text, isWritable)
        ownGuard.check()
      },
      async prepare() {
        if (!editor || !state.isWritable) return
        created.capture(await editor.prepare())
        state.isFrozen = true
      },
      resume,
      error: fail,
      saved() {
        state.error = ""
      },
      updated: () => markPending(path, created.client.dirty),
      async reveal({normalizedStart, normalizedEnd}) {
        if (!isActive()) return false
        listener.onReveal()
        await nextTick()
        const [from, to] = [normalizedStart, normalizedEnd].sort((a, b) => a - b)
        return isActive() && (editor?.revealSelection(from!, to) ?? false)
      },
    })
    return created
  }

  function show(text: string, isWritable: boolean) {
    state.isWritable = isWritable
    markPending(path, document.client.dirty)
    if (editor) {
      editor.setReadOnly(!isWritable)
      editor.synchronizeContent(text)
      publish()
      return
    }
    editor = createQzCodeEditor({
      element: element(),
      fileName: path,
      content: text,
      readOnly: !isWritable,
      theme: useThemeStore().editorTheme,
      onChangeSet(changes) {
        document.changeBatches(changes, () => editor!.getContent())
        listener.onText(changes)
      },
      onChange: publishText,
    })
    const left = codeEditorStateCache.take(path, text)
    if (left) editor.restoreState({...left, fileName: path})
    listener.onReady()
    publish()
    focus()
  }

  function publish() {
    publishText(editor!.getContent())
    listener.onText()
  }

  /** The window counts the words of the active document, and reads its links. */
  function publishText(text: string) {
    if (isActive()) setCurrentDocumentText(currentPath(), text)
  }

  // ------------------------------------------------------------------------------ handing over

  function resume() {
    state.isFrozen = false
    editor?.resume()
  }

  function focus() {
    if (isActive() && !isUnmounted && keyboardOf(window.document).isFree) editor?.focus()
  }

  async function prepare(reason: PreparationReason) {
    if ((reason === "detach" || reason === "mode") && !(isActive() && editor)) return
    await pendingLoad
    if (!state.isBlocked) await document.prepare()
  }

  /** Saves the document, with everything that was typed. */
  async function flush() {
    await pendingLoad
    if (state.isBlocked) return
    await document.flush()
    state.error = ""
  }

  async function prepareForEviction() {
    try {
      await prepare("close")
      // Nobody would save it later.
      if (documentLifecycle.autoSave()) await document.save(false)
    } finally {
      document.resume()
    }
  }

  // ------------------------------------------------------------------------------ after a failure

  /** Each answers false when the user declined. */
  const ways = {
    retry: () => document.retry(),
    discard: () => document.discard(),
    copy: async () => saveUnsavedCopy(currentPath(), editor?.getContent() ?? (await document.draft())),
  }

  async function recover(way: keyof typeof ways) {
    if (state.isBlocked || !isOpen()) return load(true)
    try {
      if ((await ways[way]()) !== false) state.error = ""
    } catch (error) {
      fail(error)
    } finally {
      document.resume()
    }
  }

  const unregister = documentLifecycle.register({prepare, resume: () => document.resume()})

  onMounted(load)
  watch(isActive, async active => {
    if (state.isLoading || state.isBlocked || !editor) return
    if (!active) return editor.leave()
    listener.onReady()
    publish()
    await nextTick()
    if (isActive()) editor?.comeBack()
    focus()
  })
  watch(
    () => useThemeStore().editorTheme,
    theme => editor?.setTheme(theme),
  )

  function destroyEditor() {
    editor?.destroy()
    editor = undefined
  }

  onBeforeUnmount(() => {
    isUnmounted = true
    guard?.cancel()
    unregister()
    if (editor && !state.isBlocked)
      codeEditorStateCache.save(currentPath(), {text: editor.getContent(), snapshot: editor.saveState()})
    destroyEditor()
    // The tab of a document that only makes room still says what is unsaved; the draft stays with the host.
    const isShown = useFileTreeStore().findTab(path) !== undefined
    markPending(path, isShown && isOpen() && document.client.dirty)
    document.dispose()
  })

  return {
    state,
    /** The editor, while it can be worked with. */
    editor: () => (state.isLoading || state.isBlocked ? undefined : editor),
    /** The document with all that was typed, also before it is saved; nothing until it has opened. */
    client: () => (editor ? document.client : undefined),
    flush,
    prepareForEviction,
    recover,
    report: fail,
  }
}
