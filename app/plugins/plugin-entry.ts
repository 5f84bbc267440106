import {type Component, defineAsyncComponent} from "vue"
import {failure} from "../../packages/core"
import type {PluginManifest} from "../../packages/plugin-core"
import {pluginFileUrl} from "../services"

/** The places in the window that plugins have components for. "runtime" shows and edits the plugin's documents. */
type PluginRole = "runtime" | "sidebar" | "settings" | "background" | "comparison"

/** What a plugin's script offers. */
type PluginEntry = Partial<Record<PluginRole, Component>>

interface PluginPage {
  FolivantPluginHost?: unknown
  /** Where the files of each plugin lie, by its id. */
  __FOLIVANT_PLUGIN_ASSET_BASES__?: Record<string, string>
  [entry: `FolivantPlugin_${string}`]: PluginEntry | undefined
}

const page = globalThis as PluginPage

/** Settles when the page has taken in what an element loads, or has failed to. */
const settled = (element: HTMLElement) =>
  new Promise<"load" | "error">(resolve => {
    element.onload = () => resolve("load")
    element.onerror = () => resolve("error")
  })

/** Of all scripts that were loaded, in the page or not. */
const stylesheets = new Set<HTMLLinkElement>()

/**
 * Leaves only the stylesheets of plugins that are on in the page.
 * @param folder holds the folders of all installed plugins
 */
export function keepPluginStyles(folder: string, plugins: readonly PluginManifest[]) {
  const wanted = new Set(plugins.map(({id, build}) => pluginFileUrl(folder, id, "style.css", build)))
  for (const link of stylesheets)
    if (!wanted.has(link.getAttribute("href"))) link.remove()
    else if (!link.isConnected) document.head.append(link)
}

async function loadEntry(id: string, address: string, styles: string): Promise<PluginEntry> {
  // Plugins run on the window's own Vue; a window without any has no need of all of it.
  const {pluginHost} = await import("./plugin-host")
  page.FolivantPluginHost = pluginHost
  page.__FOLIVANT_PLUGIN_ASSET_BASES__ ??= {}
  page.__FOLIVANT_PLUGIN_ASSET_BASES__[id] = new URL(".", address).href
  // Another version's may still be there.
  const global = `FolivantPlugin_${id}` as const
  Object.assign(page, {[global]: undefined})
  const link = Object.assign(document.createElement("link"), {rel: "stylesheet", href: styles})
  const script = Object.assign(document.createElement("script"), {src: address})
  stylesheets.add(link)
  const loaded = Promise.all([settled(script), settled(link)])
  document.head.append(link, script)
  const [outcome] = await loaded
  const entry = page[global]
  if (entry?.runtime) return entry
  stylesheets.delete(link)
  link.remove()
  script.remove()
  throw outcome === "error" ? failure("pluginNotLoaded", id) : new Error(`Plugin runtime missing: ${id}`)
}

/** By address, and so by plugin, build and file. They can't be unloaded. */
const entries = new Map<string, Promise<PluginEntry>>()
/** Scripts of one plugin share a global variable: they load one after the other. */
const loading = new Map<string, Promise<unknown>>()

function entryAt(id: string, address: string, styles: string): Promise<PluginEntry> {
  const known = entries.get(address)
  if (known) return known
  const entry = Promise.resolve(loading.get(id)).then(() => loadEntry(id, address, styles))
  entries.set(address, entry)
  // After a failure the next view that needs it tries again.
  loading.set(
    id,
    entry.catch(() => entries.delete(address)),
  )
  return entry
}

const components = new Map<string, Component>()

/**
 * The component that a plugin has for a place in the window: always the same one for the same arguments. Its script
 * loads when it is first shown.
 * @param folder holds the folders of all installed plugins
 * @returns null when there can't be one
 */
export function loadInstalledPluginEntry(
  folder: string,
  id: string,
  entryFile: string,
  role: PluginRole,
  build = "",
): Component | null {
  const address = pluginFileUrl(folder, id, entryFile, build)
  const styles = pluginFileUrl(folder, id, "style.css", build)
  if (!address || !styles) return null
  const key = `${role} ${address}`
  let component = components.get(key)
  if (!component) {
    component = defineAsyncComponent(async () => {
      const entry = await entryAt(id, address, styles)
      if (!entry[role]) throw new Error(`Plugin ${id} has no ${role}`)
      return entry[role]
    })
    components.set(key, component)
  }
  return component
}
