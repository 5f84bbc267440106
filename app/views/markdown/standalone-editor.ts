/*
 * Creates Markdown editors that stand apart from the window's open documents and offers them to
 * plugins. With a path, the editor gets the file options and preferences of a note; without one,
 * only the language. Watchers carry later changes of theme and preferences into the editor until
 * its owner destroys it.
 */
import {watch} from "vue"
import {createQzEditor, type EditorPreferences} from "../../../editor/api"
import {registerStandaloneMarkdownEditor, type StandaloneEditorOptions} from "../../../packages/plugin-core"
import {useLanguageStore, useThemeStore} from "../../stores"
import type {ReferencingDocument} from "../references"
import {editorRepo} from "./repository"
import {editorPreferenceSnapshot, markdownFileOptions} from "./repository/editor-options"

/** What such an editor needs to show and store the files beside the one that it edits. */
const placeOf = (path: string, isShown: () => boolean): ReferencingDocument => ({
  path,
  isCurrent: isShown,
  // Links lead into the window's own editor, not into this one.
  goTo: (target, fragment) => editorRepo.goTo(target, editor => editor.navigateToHeading(fragment)),
})

/** An editor apart from the window's documents. */
export function createStandaloneEditor({
  element,
  path,
  markdown,
  startsAtEnd,
  onChange,
  readOnly,
}: StandaloneEditorOptions & {readOnly?: boolean}) {
  // A function and not a value, so that it serves both the first theme and the watcher below.
  const theme = () => useThemeStore().editorTheme
  /** What is no note takes only the language. */
  const preferences = (): EditorPreferences =>
    path ? editorPreferenceSnapshot("visual") : {locale: useLanguageStore().locale}
  // The callback given to placeOf names the editor that is still being created here, so it can run
  // only after this call has returned.
  const editor = createQzEditor({
    ...(path
      ? markdownFileOptions(
          placeOf(path, () => !editor.destroyed),
          preferences(),
        )
      : {preferences: preferences()}),
    element: element as HTMLElement,
    content: markdown,
    theme: theme(),
    onChange,
    readOnly,
    standalone: true,
  })
  // An empty selection at the document's length puts the caret behind the last character.
  if (startsAtEnd) {
    const end = editor.view.state.doc.length
    editor.restoreSelectionRange({anchor: end, head: end})
  }
  const stops = [
    watch(theme, now => editor.setTheme(now)),
    watch(preferences, now => editor.updatePreferences(now)),
  ]
  return {
    getContent: () => editor.getContent(),
    setContent: (text: string) => editor.setContent(text),
    prepare: () => editor.prepare(),
    resume: () => editor.resume(),
    focus: () => editor.focus(),
    destroy() {
      // The watchers stop first, so none of them reaches a destroyed editor.
      for (const stop of stops) stop()
      editor.destroy()
    },
  }
}

/** Lets plugins edit Markdown in views of their own. */
export const provideStandaloneMarkdownEditor = () =>
  registerStandaloneMarkdownEditor(async options => {
    ;(options.signal as AbortSignal | undefined)?.throwIfAborted()
    // An aborted request has already rejected at this point, before any editor or watcher exists.
    return createStandaloneEditor(options)
  })
