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

const defaultEditorPreferences = (): PreferencesModel => ({
  ...withoutViewControls(initialValues(editorPreferences)),
  plantumlServer: "",
  imageLocation: "project",
  customImageDirectory: "",
  shortcuts: {},
  language: detectLocale(),
  theme: DEFAULT_THEME.id,
})

const sameJson = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

/** What differs from an earlier state. */
export function changedPreferences(
  now: PreferencesModel,
  before: PreferencesModel,
): Partial<PreferencesModel> {
  const entries = Object.entries(now) as [keyof PreferencesModel, unknown][]
  return Object.fromEntries(entries.filter(([key, value]) => !sameJson(value, before[key])))
}

/** The preferences in force, as a copy: nothing that is edited may reach the stores unchecked. */
export function presentPreferences(): PreferencesModel {
  const {syncSplitScroll, ...preferences} = useEditorPreferencesStore().dump()
  const images = useMarkdownImageStore()
  const present: PreferencesModel = {
    ...withoutViewControls(preferences),
    imageLocation: images.location,
    customImageDirectory: images.customDirectory,
    shortcuts: useMarkdownShortcutStore().overrides,
    language: useLanguageStore().locale,
    theme: useThemeStore().preferredTheme,
  }
  return JSON.parse(JSON.stringify(present))
}

/** Puts changes into the stores. All others stay: views and menus have controls of their own for some. */
export async function storePreferences(changes: Partial<PreferencesModel>) {
  const {imageLocation, customImageDirectory, shortcuts, language, theme, ...preferences} = changes
  const editor = useEditorPreferencesStore()
  const images = useMarkdownImageStore()
  editor.update({...editor.dump(), ...preferences})
  images.update({
    location: imageLocation ?? images.location,
    customDirectory: customImageDirectory ?? images.customDirectory,
  })
  if (shortcuts) useMarkdownShortcutStore().update(shortcuts)
  if (language) useLanguageStore().setLocale(language)
  if (theme) await useThemeStore().setTheme(theme)
}

interface PreferenceEffects {
  /** Whether commands would share a key: all keys then stay as they are. */
  hasConflict(keyOf: (commandId: string) => string): boolean
  /** Brings the stored values into the open editors. */
  apply(): Promise<unknown>
}

/** The preferences while the user edits them: `open` takes them from the stores, `save` puts them there. */
export function createPreferencesModel({hasConflict, apply}: PreferenceEffects) {
  const app = useAppStore()
  const model = reactive(defaultEditorPreferences())
  let saved: PreferencesModel = JSON.parse(JSON.stringify(model))
  let applied: Promise<unknown> = Promise.resolve()

  const hasChanges = () => !sameJson(model, saved)

  function open() {
    // What is still to be saved is newer than the stores.
    if (hasChanges()) return
    saved = presentPreferences()
    Object.assign(model, JSON.parse(JSON.stringify(saved)))
  }

  /** The keys that differ from the commands' own; none when two commands would share one. */
  function changedShortcuts() {
    const keys = new Map(
      markdownShortcutDefinitions.map(({id, defaultKey}) => [id, model.shortcuts[id] || defaultKey]),
    )
    if (hasConflict(id => keys.get(id) ?? "")) return undefined
    const changed = markdownShortcutDefinitions.filter(
      ({id, defaultKey}) => keys.get(id)!.trim() !== defaultKey,
    )
    return Object.fromEntries(changed.map(({id}) => [id, keys.get(id)!]))
  }

  function usableChanges(): Partial<PreferencesModel> {
    const {imageLocation, customImageDirectory, ...changes} = changedPreferences(model, saved)
    const hasPlace = model.imageLocation !== "custom" || model.customImageDirectory.trim()
    const place = {imageLocation: model.imageLocation, customImageDirectory: model.customImageDirectory}
    return {...changes, ...(hasPlace ? place : {}), shortcuts: changedShortcuts()}
  }

  /**
   * Stores what was changed and applies it, one save after the other. What is changed meanwhile is left to the next.
   * Rejects when it can't be applied; the settings are written all the same.
   */
  async function save() {
    if (!hasChanges()) return
    const stored = storePreferences(usableChanges())
    saved = JSON.parse(JSON.stringify(model))
    const previous = applied
    applied = Promise.allSettled([previous, stored]).then(apply)
    await Promise.allSettled([applied, app.saveSetting()])
    await applied
  }

  return {model, hasChanges, open, save}
}
