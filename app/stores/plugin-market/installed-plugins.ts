/*
 * Reads the folder of installed plugins into one snapshot of manifests, icons and texts for new
 * files. scanInstalledPlugins lists the folder, sets off the removal of retired plugins and has
 * readPlugin read the others side by side. Failures stay local: an unreadable or invalid manifest
 * costs one plugin, a side file that can't be read costs just that file. Manifests are amended in
 * memory while they are read, so they can differ from what is on the disk.
 */
import {isMissing, isRecord} from "../../../packages/core"
import {isPluginId, type PluginManifest} from "../../../packages/plugin-core"
import {appApi, dataUrl, fsApi, pluginMarketApi} from "../../services"

/** What the folder of installed plugins holds. */
export interface InstalledPlugins {
  manifests: PluginManifest[]
  /** SVG texts by plugin id. */
  fileIcons: Record<string, string>
  /** Initial texts of new files, by plugin id, ":" and file type id. */
  createFileTemplates: Record<string, string>
  /**
   * Filled in even when the folder doesn't exist yet; empty in NO_PLUGINS.
   */
  remotePluginDir: string
}

/**
 * Copies made by spreading share these lists and records, so replace them and don't change them in
 * place.
 */
export const NO_PLUGINS: InstalledPlugins = {
  manifests: [],
  fileIcons: {},
  createFileTemplates: {},
  remotePluginDir: "",
}

/** Plugins of earlier versions whose work the application does itself now. */
const RETIRED_PLUGIN_IDS: ReadonlySet<string> = new Set(["theme-academic-paper"])

/**
 * "as const" keeps the literal names, without which manifest[field] would not type-check in
 * readPlugin.
 */
const entryFields = [
  "runtimeEntry",
  "sidebarEntry",
  "settingsEntry",
  "backgroundEntry",
  "comparisonEntry",
  "backendEntry",
] as const

/**
 * Either kind of slash rules a name out on every platform, so "a/b.js" fails.
 */
const isFileName = (value: unknown): value is string => typeof value === "string" && !/[/\\]/.test(value)

/**
 * Throws on malformed JSON, which scanInstalledPlugins catches, and answers undefined for a
 * manifest that doesn't fit. The id has to equal the folder's name, since later steps build paths
 * from one and keys from the other. The cast vouches for the tested fields alone, which is why
 * readPlugin tests entries, file names and file types again.
 */
const readManifest = (text: string, folder: string): PluginManifest | undefined => {
  const manifest: unknown = JSON.parse(text)
  const isValid =
    isRecord(manifest) &&
    manifest.id === folder &&
    typeof manifest.name === "string" &&
    Array.isArray(manifest.supportedExtensions) &&
    folder !== "markdown"
  return isValid ? (manifest as unknown as PluginManifest) : undefined
}

const pictureTypes: Record<string, string> = {jpg: "image/jpeg", jpeg: "image/jpeg", webp: "image/webp"}

async function readPicture(folder: string, name: string): Promise<string> {
  const bytes = await fsApi.readBinaryFile(`${folder}/${name}`)
  // The pattern takes what follows the last dot and matches even an empty text, hence the "!".
  // "Cover.JPG" gives "jpg" and so "image/jpeg"; a name without a dot gives itself, finds no entry
  // and counts as PNG.
  const type = pictureTypes[/[^.]*$/.exec(name)![0].toLowerCase()] ?? "image/png"
  return dataUrl(new Blob([bytes as BlobPart], {type}))
}

/** Reads a file that a manifest names. A wrong name costs the plugin that file, and nothing else. */
async function readNamedFile<Content>(
  folder: string,
  field: string,
  name: unknown,
  read: (folder: string, name: string) => Promise<Content>,
): Promise<Content | undefined> {
  // A field left out is no mistake and gets no warning.
  if (name === undefined || name === null || name === "") return undefined
  if (!isFileName(name)) {
    console.warn(`${field} must be a filename`, folder)
    return undefined
  }
  try {
    // The await is needed: without it a failed read would pass by this catch and reject the whole
    // plugin.
    return await read(folder, name)
  } catch (error) {
    console.warn(isMissing(error) ? `${field} not found` : `${field} can't be read`, folder, name)
    return undefined
  }
}

const readText = (folder: string, name: string) => fsApi.readFile(`${folder}/${name}`)

/** Who writes a plugin installs one version many times: the package's list of checksums tells them apart. */
async function readBuild(folder: string, version: string): Promise<string> {
  // A package without the list still gets a build, which then varies with the version alone.
  const list = await readText(folder, "checksums.json").catch(() => "")
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", new TextEncoder().encode(list)))
  // Six bytes become twelve hex digits. The padding turns a byte of 10 into "0a", so the length
  // stays the same.
  return `${version}+${Array.from(digest.slice(0, 6), byte => byte.toString(16).padStart(2, "0")).join("")}`
}

interface InstalledPlugin {
  manifest: PluginManifest
  fileIcon?: string
  /** Initial texts of new files, by file type id. */
  templates: Record<string, string>
}

/**
 * The manifest comes first, since it names the other files, which are then read together. Rejects
 * when the manifest can't be read or parsed.
 */
async function readPlugin(folder: string, id: string): Promise<InstalledPlugin | undefined> {
  const manifest = readManifest(await readText(folder, "manifest.json"), id)
  if (!manifest) return undefined
  for (const field of entryFields) {
    // Null is no filename either, so an entry set to null is warned about and removed.
    if (manifest[field] === undefined || isFileName(manifest[field])) continue
    console.warn(`plugin ${field} must be a filename`, folder)
    delete manifest[field]
  }
  const {theme} = manifest
  // Anything but a list counts as no types, and entries that aren't objects are dropped. The
  // result goes back into the manifest, so file routing can loop over it unchecked.
  const types = Array.isArray(manifest.createFileTypes) ? manifest.createFileTypes.filter(isRecord) : []
  manifest.createFileTypes = types
  // Promise.all keeps the order: after the three fixed results, templates[index] belongs to
  // types[index]. A new read has to go before the spread and get its own name on the left.
  const [build, fileIcon, preview, ...templates] = await Promise.all([
    readBuild(folder, manifest.version),
    readNamedFile(folder, "plugin fileIcon", manifest.fileIcon, readText),
    readNamedFile(folder, "theme previewImage", theme?.previewImage, readPicture),
    ...types.map(({templateFile}) => readNamedFile(folder, "plugin templateFile", templateFile, readText)),
  ])
  manifest.build = build
  // A proper filename stays in the manifest even when its picture couldn't be read; anything else
  // is removed.
  if (theme && preview) theme.previewDataUrl = preview
  else if (theme && !isFileName(theme.previewImage)) delete theme.previewImage
  const texts = types.flatMap(({id: type}, index) => {
    // Only undefined means that there is no text. An empty template file is kept.
    const text = templates[index]
    return text === undefined ? [] : [[type, text] as const]
  })
  return {manifest, fileIcon, templates: Object.fromEntries(texts)}
}

/** Reads the manifests of all installed plugins. The host has checked their packages. */
export async function scanInstalledPlugins(): Promise<InstalledPlugins> {
  const remotePluginDir = await appApi.getRemotePluginDir()
  if (!(await fsApi.exists(remotePluginDir))) return {...NO_PLUGINS, remotePluginDir}
  const ids = (await fsApi.readDir(remotePluginDir))
    .filter(({name, isDirectory}) => isDirectory && isPluginId(name))
    .map(({name}) => name)
  // Not awaited, so a slow removal doesn't delay the scan. These ids are filtered out below
  // whether or not it succeeds.
  for (const id of ids.filter(id => RETIRED_PLUGIN_IDS.has(id)))
    pluginMarketApi.remove(id).catch(error => console.warn("retired theme plugin cleanup failed", error))

  const read = ids
    .filter(id => !RETIRED_PLUGIN_IDS.has(id))
    .map(id =>
      readPlugin(`${remotePluginDir}/${id}`, id).catch(error => {
        // A folder without a manifest is passed over in silence; other failures are logged.
        // Catching here, plugin by plugin, keeps Promise.all from rejecting for all of them.
        if (!isMissing(error)) console.warn("read remote plugin manifest failed", id, error)
        return undefined
      }),
    )
  const plugins = (await Promise.all(read)).filter(plugin => plugin !== undefined)
  const icons = plugins.flatMap(({manifest: {id}, fileIcon}) => (fileIcon ? [[id, fileIcon] as const] : []))
  // The type "d" of the plugin "draw" gets the key "draw:d", the form in which
  // getCreateFileInitialContent looks it up.
  const templates = plugins.flatMap(({manifest, templates}) =>
    Object.entries(templates).map(([type, text]) => [`${manifest.id}:${type}`, text] as const),
  )
  return {
    manifests: plugins.map(({manifest}) => manifest),
    fileIcons: Object.fromEntries(icons),
    createFileTemplates: Object.fromEntries(templates),
    remotePluginDir,
  }
}
