/*
 * Decides from a file's path which view, side view and icon it gets, and gathers the file types
 * that plugins can create. Nothing is stored here: the answers are worked out from the enabled
 * manifests and the installed packages, so they follow those two refs by themselves. The questions
 * about a path start with pluginFor, which picks one plugin at most. The image and code views then
 * step in where no other plugin has a claim.
 */
import {computed, type Ref} from "vue"
import {codeFileIcon, resolveCodeFileLanguage} from "../../../editor/code"
import {hasEnding, imageTypeForPath, isMarkdownFile} from "../../../packages/core"
import type {CreateFileType, PluginManifest} from "../../../packages/plugin-core"
import {imageIconForPath} from "../../services"
import {BUILTIN_MARKDOWN_PLUGIN} from "./builtin-plugins"
import type {InstalledPlugins} from "./installed-plugins"

/** What opens a file: one of the application's own views, or a plugin's. */
interface DocumentRuntime {
  pluginId: string
  /** Null for the application's own views. */
  runtimeEntry: string | null
  version: string
}

/** Which view or plugin each file belongs to. */
export function createFileRouting(
  enabledManifests: Readonly<Ref<readonly PluginManifest[]>>,
  packages: Readonly<Ref<InstalledPlugins>>,
) {
  const documentPlugins = computed(() => [BUILTIN_MARKDOWN_PLUGIN, ...enabledManifests.value])
  /** The endings of all files that plugins open, in order. */
  const supportedExtensions = computed(() =>
    [...new Set(documentPlugins.value.flatMap(plugin => plugin.supportedExtensions))].sort(),
  )

  // The first match wins, and the built-in Markdown plugin heads the list, so an enabled plugin
  // can't take over an ending that it lists. The fallback covers Markdown paths whose ending no
  // plugin names.
  const pluginFor = (path: string): PluginManifest | undefined =>
    documentPlugins.value.find(({supportedExtensions}) => hasEnding(path, supportedExtensions)) ??
    (isMarkdownFile(path) ? BUILTIN_MARKDOWN_PLUGIN : undefined)

  const isSupportedFile = (path: string) =>
    pluginFor(path) !== undefined ||
    imageTypeForPath(path) !== undefined ||
    resolveCodeFileLanguage(path) !== undefined

  function resolveDocumentRuntime(path: string): DocumentRuntime | null {
    const plugin = pluginFor(path)
    // An enabled plugin outranks the application's own views: when "draw" lists ".png", "/a.png"
    // goes to "draw". The plugin "text" is the exception and gives way to both views.
    const isOurs = (id: string) => !plugin || plugin.id === id || plugin.id === "text"
    if (imageTypeForPath(path) && isOurs("image"))
      return {pluginId: "image", runtimeEntry: null, version: "builtin"}
    // The plugin id tested is "text", but the view answers as "code", the name that
    // useFullEditorArea looks for.
    if (resolveCodeFileLanguage(path) && isOurs("text"))
      return {pluginId: "code", runtimeEntry: null, version: "builtin"}
    return plugin
      ? {pluginId: plugin.id, runtimeEntry: plugin.runtimeEntry ?? null, version: plugin.version}
      : null
  }

  /** The side view that accompanies a file. */
  function resolveSidebarRuntime(path: string) {
    const plugin = pluginFor(path)
    return plugin?.sidebarEntry
      ? {pluginId: plugin.id, sidebarEntry: plugin.sidebarEntry, version: plugin.version}
      : null
  }

  function useFullEditorArea(path: string): boolean {
    const runtime = resolveDocumentRuntime(path)
    // Goes by the resolved view, because a file of the plugin "text" may open in the code view,
    // where that plugin's own flag doesn't count.
    if (runtime?.pluginId === "code" || runtime?.pluginId === "image") return true
    return pluginFor(path)?.useFullEditorArea ?? false
  }

  /** SVG markup, or null for the default icon. */
  function resolveFileIcon(path: string): string | null {
    const plugin = pluginFor(path)
    const codeIcon = () =>
      !plugin || plugin.id === "text"
        ? (resolveCodeFileLanguage(path)?.icon ?? codeFileIcon(path))
        : undefined
    // An image icon comes before a plugin's own. The "||" lets an empty icon text fall through to
    // the next choice, and in the end to null.
    return imageIconForPath(path) ?? (codeIcon() || (plugin && packages.value.fileIcons[plugin.id]) || null)
  }

  const getCreateFileTypes = (): CreateFileType[] =>
    documentPlugins.value.flatMap(plugin => plugin.createFileTypes ?? [])

  // Endings are compared without regard to case. The first type that matches ends the search, even
  // when it has no template: the new file is then empty.
  function getCreateFileInitialContent(extension: string): string {
    for (const plugin of documentPlugins.value)
      for (const type of plugin.createFileTypes ?? [])
        if (type.extension.toLowerCase() === extension.toLowerCase())
          return packages.value.createFileTemplates[`${plugin.id}:${type.id}`] ?? ""
    return ""
  }

  return {
    supportedExtensions,
    isSupportedFile,
    resolveDocumentRuntime,
    resolveSidebarRuntime,
    useFullEditorArea,
    resolveFileIcon,
    getCreateFileTypes,
    getCreateFileInitialContent,
  }
}
