import {reactive} from "vue"
import {markdownShortcutDefinitions} from "../../../editor/shortcuts"
import {detectLocale, type Locale} from "../../i18n"
import {DEFAULT_THEME} from "../../themes/builtin-themes"
import {useAppStore} from "../app-store"
import {initialValues, type ValuesOf} from "../stored-values"
import {useEditorPreferencesStore} from "./editor-preferences"
import {useLanguageStore} from "./language"
import {useMarkdownImageStore} from "./markdown-images"
import {useMarkdownShortcutStore} from "./markdown-shortcuts"
import {editorPreferences, type markdownImages} from "./settings-table"
import {useThemeStore} from "./theme"

/** The preferences without those that have controls beside the text. */
function withoutViewControls<Values extends ValuesOf<typeof editorPreferences>>(values: Values) {
  const {splitScrollMode, splitRatio, highlightCurrentBlock, focusMode, minimap, minimapWidth, ...others} =
    values
  return others
}

/** All that the user chooses in the preferences dialog, as one record. */
export interface PreferencesModel
  extends ReturnType<typeof withoutViewControls<ValuesOf<typeof editorPreferences>>> {
  imageLocation: ValuesOf<typeof markdownImages>["location"]
  customImageDirectory: string
  /** Keys by command id; a missing or empty one means the command's own. */
  shortcuts: Record<string, string>
  language: Locale
  theme: string
}

export const defaultEditorPreferences = (): PreferencesModel => ({
  ...withoutViewControls(initialValues(editorPreferences)),
  plantumlServer: "",
  imageLocation: "project",
  customImageDirectory: "",
  shortcuts: {},
  language: detectLocale(),
  theme: DEFAULT_THEME.id,
})

export interface PreferenceEffects {
  /** Whether commands would share a key: all keys then stay as they are. */
  hasConflict(keyOf: (commandId: string) => string): boolean
  /** Brings the stored values into the open editors. */
  apply(): Promise<unknown>
}

/** The preferences while the user edits them: `open` takes them from the stores, `save` puts them there. */
export function createPreferencesModel({hasConflict, apply}: PreferenceEffects) {
  const app = useAppStore()
  const editor = useEditorPreferencesStore()
  const images = useMarkdownImageStore()
  const shortcuts = useMarkdownShortcutStore()
  const language = useLanguageStore()
  const themes = useThemeStore()

  const model = reactive(defaultEditorPreferences())
  let saved = JSON.stringify(model)
  let applied: Promise<unknown> = Promise.resolve()

  const hasChanges = () => JSON.stringify(model) !== saved

  function open() {
    // What is still to be saved is newer than the stores.
    if (hasChanges()) return
    const {syncSplitScroll, ...preferences} = editor.dump()
    const stored: PreferencesModel = {
      ...withoutViewControls(preferences),
      imageLocation: images.location,
      customImageDirectory: images.customDirectory,
      shortcuts: shortcuts.overrides,
      language: language.locale,
      theme: themes.preferredTheme,
    }
    // As a copy, since nothing that is edited may reach the stores unchecked.
    Object.assign(model, JSON.parse(JSON.stringify(stored)))
    saved = JSON.stringify(model)
  }

  function storeShortcuts() {
    const keys = new Map(
      markdownShortcutDefinitions.map(({id, defaultKey}) => [id, model.shortcuts[id] || defaultKey]),
    )
    if (hasConflict(id => keys.get(id) ?? "")) return
    const changed = markdownShortcutDefinitions.filter(
      ({id, defaultKey}) => keys.get(id)!.trim() !== defaultKey,
    )
    shortcuts.update(Object.fromEntries(changed.map(({id}) => [id, keys.get(id)])))
  }

  /** Only what was changed here: the views and menus have controls of their own for some preferences. */
  async function storeChanges(before: Record<string, unknown>) {
    const changes = Object.fromEntries(
      Object.entries(model).filter(([key, value]) => JSON.stringify(value) !== JSON.stringify(before[key])),
    )
    editor.update({...editor.dump(), ...changes})
    const {imageLocation: location, customImageDirectory: customDirectory} = model
    if (location !== "custom" || customDirectory.trim()) images.update({location, customDirectory})
    storeShortcuts()
    if ("language" in changes) language.setLocale(model.language)
    if ("theme" in changes) await themes.setTheme(model.theme)
  }

  /**
   * Stores what was changed and applies it, one save after the other. What is changed meanwhile is left to the next.
   * Rejects when it can't be applied; the settings are written all the same.
   */
  async function save() {
    if (!hasChanges()) return
    const stored = storeChanges(JSON.parse(saved))
    saved = JSON.stringify(model)
    const previous = applied
    applied = Promise.allSettled([previous, stored]).then(apply)
    await Promise.allSettled([applied, app.saveSetting()])
    await applied
  }

  return {model, hasChanges, open, save}
}
