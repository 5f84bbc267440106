/*
 * Gathers what a Markdown editor is created with: the user's preferences, copied from the stores,
 * and callbacks that tie it to one document. The snapshot is taken first and then passed into the
 * options, so its caller can also keep it to compare with a later one.
 */
import type {EditorMode, EditorOptions, EditorPreferences} from "../../../../editor/api"
import {documentPlugins} from "../../../plugins/note-embeds/document-plugins"
import {plantumlApi} from "../../../services"
import {
  type EditorPreferenceValues,
  knownToEditors,
  useEditorPreferencesStore,
  useLanguageStore,
  useMarkdownShortcutStore,
} from "../../../stores"
import {
  droppedFileLinks,
  type ReferencingDocument,
  referenceOptions,
  saveInsertedImage,
} from "../../references"

/** What the user has set for all editors, as an editor takes it: a copy that stays as it is. */
export function editorPreferenceSnapshot(
  mode: EditorMode,
): Required<Omit<EditorPreferences, "sourceLineNumbers">> {
  const store = useEditorPreferencesStore()
  const known = Object.fromEntries(knownToEditors.map(name => [name, store[name]]))
  // The trip through JSON cuts nested values loose from the store, so later changes there don't
  // reach this copy.
  const preferences: Pick<EditorPreferenceValues, (typeof knownToEditors)[number]> = JSON.parse(
    JSON.stringify(known),
  )
  return {
    ...preferences,
    selectionMenu: mode === "visual" && preferences.selectionMenu,
    locale: useLanguageStore().locale,
    autocompletion: true,
  }
}

/** The options that every Markdown editor of the window gets. */
export const markdownFileOptions = (
  document: ReferencingDocument,
  preferences: EditorPreferences,
): Partial<EditorOptions> => ({
  preferences,
  validatePlantUml: plantumlApi.validatePlantUml,
  documentPlugins: documentPlugins(document),
  referenceOptions: referenceOptions(document),
  // The path is read when an image arrives, not when the options are built, so a document whose
  // path is a getter gives its present one.
  onInsertImage: image => saveInsertedImage(image, document.path),
  onInsertFileLinks: async (files, transfer) => droppedFileLinks(files, transfer, document.path),
  shortcutOverrides: {...useMarkdownShortcutStore().overrides},
  fileDropMimeTypes: ["application/x-folivant-file"],
})
