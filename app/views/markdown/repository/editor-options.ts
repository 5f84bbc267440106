import type {EditorMode, EditorOptions, EditorPreferences} from "../../../../editor/api"
import {documentPlugins} from "../../../plugins/note-embeds/document-plugins"
import {plantumlApi} from "../../../services"
import {useEditorPreferencesStore, useLanguageStore, useMarkdownShortcutStore} from "../../../stores"
import {
  droppedFileLinks,
  type ReferencingDocument,
  referenceOptions,
  saveInsertedImage,
} from "../../references"

/** What the user has set for all editors, as an editor takes it. */
export function editorPreferenceSnapshot(mode: EditorMode): EditorPreferences {
  const preferences = useEditorPreferencesStore()
  return {
    locale: useLanguageStore().locale,
    autocompletion: true,
    spellcheck: preferences.spellcheck,
    selectionMenu: mode === "visual" && preferences.selectionMenu,
    plantumlServer: preferences.plantumlServer,
    codeLineNumber: preferences.codeLineNumber,
    showHardBreaks: preferences.showHardBreaks,
    highlightCurrentBlock: preferences.highlightCurrentBlock,
    focusMode: preferences.focusMode,
    completedTaskStrikethrough: preferences.completedTaskStrikethrough,
    showImageCaptions: preferences.showImageCaptions,
    syntaxOptions: JSON.parse(JSON.stringify(preferences.syntaxOptions)),
    referenceLinkFormat: preferences.referenceLinkFormat,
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
  onInsertImage: image => saveInsertedImage(image, document.path),
  onInsertFileLinks: async (files, transfer) => droppedFileLinks(files, transfer, document.path),
  shortcutOverrides: {...useMarkdownShortcutStore().overrides},
  fileDropMimeTypes: ["application/x-folivant-file"],
})
