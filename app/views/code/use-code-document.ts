import {nextTick, onBeforeUnmount, onMounted, shallowReactive, watch} from "vue"
import {createQzCodeEditor, type QzCodeEditor} from "../../../editor/code/editor"
import {keyboardOf} from "../../../editor/keyboard"
import {type ChangeBatch, samePath} from "../../../packages/core"
import {
  assertCurrent,
  DocumentLoadError,
  DocumentLoadGuard,
  documentLifecycle,
  fsApi,
  OpenDocument,
  type PreparationReason,
  registerSearchPreparation,
  registerTextNavigator,
  setCurrentDocumentText,
  type TextLocation,
} from "../../services"
import {useEditorPreferencesStore, useThemeStore} from "../../stores"
import {failedPaths} from "../document-marks"
import {loadFailureText} from "../load-failure"
import {codeEditorStateCache} from "./code-editor-state-cache"

/** Loading that is over sooner shows no message, in milliseconds. */
const QUIET_LOADING = 200

/** Bytes that may take a second more: a long log is no file that hangs. */
const BYTES_PER_SECOND = 10_000_000

interface CodeDocumentListener {
  /** Every change at once, or without changes: the text has become another one. */
  onText(changes?: ChangeBatch[]): void
  /** The document shows, or shows again. */
  onReady(): void
  onError(error: unknown): void
  /** A place in the text is asked for: something else may stand before it. */
  onReveal(): void
}

/** Shows one text file in one code editor: loads it, and hands over every edit. */
export function useCodeDocument(
  path: string,
  element: () => HTMLElement,
  isActive: () => boolean,
  listener: CodeDocumentListener,
) {
  const state = shallowReactive({
    document: undefined as OpenDocument | undefined,
    isLoading: true,
    showsLoading: false,
    /** An operation holds the document; nothing may be typed. */
    isFrozen: false,
    /** The load was ended because it took too long, now or the last time. */
    isBlocked: false,
    loadError: "",
  })
  let editor: QzCodeEditor | undefined
  let guard: DocumentLoadGuard | undefined
  let pendingLoad: Promise<void> = Promise.resolve()
  let isUnmounted = false

  /** As the host has it now: the file may have been renamed. */
  const currentPath = () => state.document?.path ?? path

  // ------------------------------------------------------------------------------ loading

  function load(isForced = false) {
    guard?.cancel()
    destroyEditor()
    Object.assign(state, {loadError: "", isLoading: true, isBlocked: false})
    const ownGuard = new DocumentLoadGuard(path, useEditorPreferencesStore().documentLoadTimeoutSeconds)
    guard = ownGuard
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
      .run(async () => {
        const document = await openDocument(ownGuard.signal)
        state.document = document
        ownGuard.check()
        show(document)
        ownGuard.check()
      }, isForced)
      .then(() => void failedPaths.delete(path))
      .catch(error => {
        if (!isCurrent()) return
        state.loadError = loadFailureText(error)
        failedPaths.add(path)
        if (error instanceof DocumentLoadError) {
          state.isBlocked = true
          closeDocument()
        } else listener.onError(error)
      })
      .finally(() => {
        clearTimeout(timer)
        if (isCurrent()) Object.assign(state, {isLoading: false, showsLoading: false})
      })
  }

  const openDocument = (signal: AbortSignal) =>
    OpenDocument.open(
      path,
      {
        onText(_, changes) {
          listener.onText(changes)
          // The window counts the words of the active document, and reads its links.
          if (!changes) publishText()
        },
        onFailure: listener.onError,
      },
      {signal},
    )

  function show(document: OpenDocument) {
    const shown = createQzCodeEditor({
      element: element(),
      fileName: path,
      content: document.text,
      theme: useThemeStore().editorTheme,
      onChangeSet: changes => document.takeChanges(shown, changes, () => shown.getContent()),
      onChange: publishText,
    })
    editor = shown
    const left = codeEditorStateCache.take(path, document.text)
    // The file may have another name by now, and with it another language.
    if (left) shown.restoreState({...left, fileName: path, language: shown.language.id})
    const place = codeEditorStateCache.placeIn(path)
    if (place) shown.returnTo(place)
    document.show(shown)
    listener.onReady()
    listener.onText()
    publishText()
    focus()
  }

  function publishText() {
    const {document} = state
    if (isActive() && document) setCurrentDocumentText(currentPath(), document)
  }

  /** Shows what a search has found. */
  async function reveal(location: TextLocation): Promise<boolean> {
    const {document} = state
    if (!document || !isActive() || !samePath(location.path, document.path)) return false
    assertCurrent(location, document.client)
    listener.onReveal()
    await nextTick()
    return isActive() && (editor?.goToFound(location.normalizedStart, location.normalizedEnd) ?? false)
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
    const {document} = state
    if (!document) return
    if (editor && !document.facts.isReadOnly) {
      await editor.prepare()
      state.isFrozen = true
    }
    await document.client.drain()
  }

  /** Saves the document, with everything that was typed. */
  async function flush() {
    await pendingLoad
    await state.document?.save(true)
  }

  async function prepareForEviction() {
    try {
      await prepare("close")
      // Nobody would save it later.
      await state.document?.saveUnasked()
    } finally {
      resume()
    }
  }

  const stops = [
    documentLifecycle.register({prepare, resume}),
    registerSearchPreparation(async () => state.document?.client.drain()),
    registerTextNavigator(reveal),
  ]

  onMounted(() => load())
  watch(isActive, async active => {
    if (state.isLoading || state.isBlocked || !editor) return
    if (!active) return editor.leave()
    listener.onReady()
    listener.onText()
    publishText()
    await nextTick()
    if (isActive()) editor?.comeBack()
    focus()
  })
  watch(
    () => useThemeStore().editorTheme,
    theme => editor?.setTheme(theme),
  )

  function destroyEditor() {
    closeDocument()
    editor?.destroy()
    editor = undefined
  }

  function closeDocument() {
    void state.document?.close()
    state.document = undefined
  }

  onBeforeUnmount(() => {
    isUnmounted = true
    guard?.cancel()
    for (const stop of stops) stop()
    if (editor)
      codeEditorStateCache.save(currentPath(), {text: editor.getContent(), snapshot: editor.saveState()})
    destroyEditor()
  })

  return {
    state,
    /** The editor, while it can be worked with. */
    editor: () => (state.isLoading || state.isBlocked ? undefined : editor),
    load,
    flush,
    prepareForEviction,
  }
}
