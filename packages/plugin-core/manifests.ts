import type {CompatibilityManifest} from "./compatibility"

const matches = (value: unknown, pattern: RegExp): value is string =>
  typeof value === "string" && pattern.test(value)

/** Also the name of a plugin's folder. */
export const isPluginId = (value: unknown) => matches(value, /^[a-z][a-z0-9-]{0,63}$/)
/** The application has something built in under these names: such a plugin could be neither shown nor removed. */
export const isReservedPluginId = (value: unknown) =>
  matches(value, /^(?:markdown|(?:theme-)?(?:github-light|github-dark|academic-paper))$/)
export const isPluginVersion = (value: unknown) => matches(value, /^\d+\.\d+\.\d+(?:-[\w.-]+)?$/)
export const isPreviewImage = (value: unknown) => matches(value, /^[\w.-]+\.(?:png|jpe?g|webp)$/i)

export interface PluginThemeBlock {
  id?: string
  mode?: "light" | "dark"
  apiVersion?: number
  stylesheet?: string
  previewImage?: string
  previewDataUrl?: string
  [more: string]: unknown
}

export interface CreateFileType {
  id: string
  label: string
  /** With its dot. */
  extension: string
  templateFile?: string
}

export interface WorkspaceView {
  id: string
  label: string
}

/** The "manifest.json" of a plugin package, as far as host and windows read it. */
export interface PluginManifest extends CompatibilityManifest {
  id: string
  name: string
  version: string
  description?: string
  kind?: string
  theme?: PluginThemeBlock
  /** File name endings that the plugin opens, lower case. */
  supportedExtensions: string[]
  /** Name of an SVG file. */
  fileIcon?: string
  runtimeEntry?: string
  /** Without "read-only" the plugin edits its documents, and says by which version of the agreement. */
  documentAccess?: string
  documentProtocolVersion?: number
  sidebarEntry?: string
  sidebarPlacement?: "left" | "right" | "workspace"
  sidebarLabel?: string
  /** Name of a built-in activity icon. */
  sidebarIcon?: string
  /** The side view accompanies every document, not only the plugin's own. */
  globalSidebar?: boolean
  /** The side view is offered in the right pane too, whatever its placement. */
  secondarySidebar?: boolean
  secondarySidebarLabel?: string
  /** Shown in place of an icon. */
  activityText?: string
  activityOrder?: number
  settingsEntry?: string
  settingsLabel?: string
  /** Regions in which the settings page is offered; default: all. */
  settingsServiceRegions?: string[]
  backgroundEntry?: string
  comparisonEntry?: string
  backendEntry?: string
  createFileTypes?: CreateFileType[]
  /** Files of this type can be embedded in notes. */
  markdownEmbed?: {fileTypeId: string}
  workspaceViews?: WorkspaceView[]
  enabledByDefault?: boolean
  /** "app": updated only with the application. */
  updatePolicy?: string
  useFullEditorArea?: boolean
  iconSvg?: string
  /** Added by the window for installed plugins: names their files, which can change without a new version. */
  build?: string
  [more: string]: unknown
}

export function pluginSettingsAvailable(
  {settingsEntry, settingsServiceRegions}: Pick<PluginManifest, "settingsEntry" | "settingsServiceRegions">,
  region: string,
): boolean {
  if (!settingsEntry) return false
  return (
    settingsServiceRegions === undefined ||
    (Array.isArray(settingsServiceRegions) && settingsServiceRegions.includes(region))
  )
}

export function findPluginWorkspaceView(
  {workspaceViews}: Pick<PluginManifest, "workspaceViews">,
  viewId: string | undefined,
): WorkspaceView | undefined {
  if (!isPluginId(viewId) || !Array.isArray(workspaceViews)) return undefined
  return workspaceViews.find(
    ({id, label}) => id === viewId && typeof label === "string" && label.trim() !== "",
  )
}
