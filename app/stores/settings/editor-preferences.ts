import {defineStore} from "pinia"
import {computed, reactive, toRefs} from "vue"
import {PLANTUML_SERVER} from "../../../config/plantuml"
import {normalizeSyntaxOptions, type SyntaxOptions} from "../../../editor/markdown/syntax-options"
import {clampLoadTimeout, DEFAULT_LOAD_TIMEOUT_SECONDS} from "../../services/documents/load-guard"
import type {JsonStateFile} from "../files"
import {WorkspaceResult} from "../results"

export type EditingMode = "wysiwyg" | "split" | "source"

export const SCROLL_SYNC_MODES = ["off", "source-follows-preview", "preview-follows-source", "both"] as const
export type ScrollSyncMode = (typeof SCROLL_SYNC_MODES)[number]

export const isScrollSyncMode = (value: unknown): value is ScrollSyncMode =>
  SCROLL_SYNC_MODES.includes(value as ScrollSyncMode)

export interface EditorPreferenceValues {
  autoSave: boolean
  /** Seconds between the last change and its save. */
  autoSaveInterval: number
  documentLoadTimeoutSeconds: number
  spellcheck: boolean
  selectionMenu: boolean
  editingMode: EditingMode
  /** Very large Markdown files open as source. */
  largeMarkdownSourceMode: boolean
  markdownFileAssociation: boolean
  splitScrollMode: ScrollSyncMode
  /** Share of the source in the split view. */
  splitRatio: number
  /** Empty: PlantUML diagrams are not drawn. */
  plantumlServer: string
  codeLineNumber: boolean
  showHardBreaks: boolean
  highlightCurrentBlock: boolean
  focusMode: boolean
  minimap: boolean
  /** In pixels. */
  minimapWidth: number
  completedTaskStrikethrough: boolean
  showImageCaptions: boolean
  syntaxOptions: SyntaxOptions
  referenceLinkFormat: "markdown" | "wiki"
  /** Folders in which wiki links look first. */
  wikiPathPriorities: string[]
  /** Where new embedded files are stored. */
  referenceLocation: "project" | "document" | "custom"
  customReferenceDirectory: string
}

/** The stored form; `syncSplitScroll` is kept for older readers. */
export type EditorPreferenceRecord = EditorPreferenceValues & {syncSplitScroll: boolean}

const defaults = (): EditorPreferenceValues => ({
  autoSave: true,
  autoSaveInterval: 1,
  documentLoadTimeoutSeconds: DEFAULT_LOAD_TIMEOUT_SECONDS,
  spellcheck: false,
  selectionMenu: true,
  editingMode: "wysiwyg",
  largeMarkdownSourceMode: true,
  markdownFileAssociation: true,
  splitScrollMode: "preview-follows-source",
  splitRatio: 0.5,
  plantumlServer: PLANTUML_SERVER,
  codeLineNumber: true,
  showHardBreaks: false,
  highlightCurrentBlock: false,
  focusMode: false,
  minimap: false,
  minimapWidth: 96,
  completedTaskStrikethrough: true,
  showImageCaptions: true,
  syntaxOptions: normalizeSyntaxOptions(),
  referenceLinkFormat: "markdown",
  wikiPathPriorities: [],
  referenceLocation: "project",
  customReferenceDirectory: "",
})

/** What a stored record without these keys means. */
const storedBase = {
  autoSave: true,
  autoSaveInterval: 1,
  highlightCurrentBlock: false,
  focusMode: false,
  minimap: false,
  minimapWidth: 96,
}

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))
const isNumber = (value: unknown): value is number => Number.isFinite(value)
const textOf = (value: unknown) => String(value ?? "")

/** Any values, as they come from a file or a dialog. */
type AnyValues = {[Key in keyof EditorPreferenceRecord]?: unknown}

const scrollModeOf = (
  {splitScrollMode, syncSplitScroll}: AnyValues,
  current: ScrollSyncMode,
): ScrollSyncMode => {
  if (splitScrollMode) return isScrollSyncMode(splitScrollMode) ? splitScrollMode : "off"
  if (typeof syncSplitScroll !== "boolean") return current
  return syncSplitScroll ? "preview-follows-source" : "off"
}

const splitRatioOf = (value: unknown, current: number) => (isNumber(value) ? clamp(value, 0.2, 0.8) : current)
const minimapWidthOf = (value: unknown, current: number) =>
  isNumber(value) ? clamp(Math.round(value), 48, 240) : current

function normalize(value: AnyValues, current: EditorPreferenceValues): EditorPreferenceValues {
  const flag = (key: "highlightCurrentBlock" | "focusMode" | "minimap") =>
    typeof value[key] === "boolean" ? value[key] : current[key]
  const {editingMode, referenceLocation, wikiPathPriorities} = value
  return {
    autoSave: Boolean(value.autoSave),
    autoSaveInterval: Math.max(1, Math.round(Number(value.autoSaveInterval)) || 1),
    documentLoadTimeoutSeconds: clampLoadTimeout(value.documentLoadTimeoutSeconds),
    spellcheck: Boolean(value.spellcheck),
    selectionMenu: Boolean(value.selectionMenu),
    editingMode: editingMode === "split" || editingMode === "source" ? editingMode : "wysiwyg",
    largeMarkdownSourceMode: value.largeMarkdownSourceMode !== false,
    markdownFileAssociation: value.markdownFileAssociation !== false,
    splitScrollMode: scrollModeOf(value, current.splitScrollMode),
    splitRatio: splitRatioOf(value.splitRatio, current.splitRatio),
    plantumlServer: textOf(value.plantumlServer).trim(),
    codeLineNumber: Boolean(value.codeLineNumber),
    showHardBreaks: Boolean(value.showHardBreaks),
    highlightCurrentBlock: flag("highlightCurrentBlock"),
    focusMode: flag("focusMode"),
    minimap: flag("minimap"),
    minimapWidth: minimapWidthOf(value.minimapWidth, current.minimapWidth),
    completedTaskStrikethrough: value.completedTaskStrikethrough !== false,
    showImageCaptions: value.showImageCaptions !== false,
    syntaxOptions: normalizeSyntaxOptions(value.syntaxOptions),
    referenceLinkFormat: value.referenceLinkFormat === "wiki" ? "wiki" : "markdown",
    wikiPathPriorities: Array.isArray(wikiPathPriorities)
      ? wikiPathPriorities.flatMap(path => (typeof path === "string" && path.trim() ? [path.trim()] : []))
      : [],
    referenceLocation:
      referenceLocation === "project" || referenceLocation === "custom" ? referenceLocation : "document",
    customReferenceDirectory: textOf(value.customReferenceDirectory),
  }
}

export const useEditorPreferencesStore = defineStore("editor-preferences-setting", () => {
  const preferences = reactive(defaults())

  const syncSplitScroll = computed({
    get: () => preferences.splitScrollMode !== "off",
    set: on => {
      preferences.splitScrollMode = on ? "preview-follows-source" : "off"
    },
  })

  /** Takes a full record; values of the wrong kind become allowed ones. */
  function update(value: AnyValues) {
    Object.assign(preferences, normalize(value, preferences))
  }

  const setEditingMode = (mode: EditingMode) => {
    preferences.editingMode = mode
  }
  const setSyncSplitScroll = (on: boolean) => {
    syncSplitScroll.value = on
  }
  const setSplitScrollMode = (mode: unknown) => {
    preferences.splitScrollMode = isScrollSyncMode(mode) ? mode : "off"
  }
  const setSplitRatio = (ratio: number) => {
    preferences.splitRatio = splitRatioOf(ratio, preferences.splitRatio)
  }
  const setMinimapWidth = (width: number) => {
    preferences.minimapWidth = minimapWidthOf(width, preferences.minimapWidth)
  }

  /** The record as it is stored. */
  function dump(): EditorPreferenceRecord {
    const record: [string, unknown][] = []
    for (const entry of Object.entries(preferences)) {
      if (entry[0] === "splitScrollMode") record.push(["syncSplitScroll", syncSplitScroll.value])
      record.push(entry)
    }
    return Object.fromEntries(record) as unknown as EditorPreferenceRecord
  }

  async function saveState(file: JsonStateFile) {
    file.set("editor.preferences", dump())
    return WorkspaceResult.SUCCESS
  }

  async function loadState(file: JsonStateFile) {
    update({...storedBase, ...file.get<AnyValues>("editor.preferences", dump())})
    return WorkspaceResult.SUCCESS
  }

  return {
    ...toRefs(preferences),
    syncSplitScroll,
    update,
    setEditingMode,
    setSyncSplitScroll,
    setSplitScrollMode,
    setSplitRatio,
    setMinimapWidth,
    dump,
    saveState,
    loadState,
  }
})
