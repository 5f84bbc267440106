import {baseName, hasEnding, isRecord} from "../../packages/core"
import {linkDestination, linkLabel} from "../markdown/destination"
import type {DocumentPlugin} from "../options"
import type {AgentBlock} from "./tracked-blocks"

export interface DocumentReference {
  blockId: string
  kind: "image" | "link" | "plugin"
  target: string
  label: string
}

type Plugins = readonly Pick<DocumentPlugin, "id" | "supportedExtensions">[]

const controlCharacter = /[\0-\x1f]/
/** A drive letter is no scheme. */
const address = /^(?![a-z]:[\\/])[a-z][a-z\d+.-]*:/i

/** The plugin whose file a link leads to, if it is one. */
export function pluginReferenceForLink(target: string, title: string, plugins: Plugins) {
  let src: string
  try {
    src = decodeURIComponent(target)
  } catch {
    return null
  }
  if (!src || controlCharacter.test(src) || address.test(src)) return null
  const plugin = plugins.find(({supportedExtensions}) => hasEnding(src, supportedExtensions))
  return plugin ? {plugin: plugin.id, src, title} : null
}

/** The address that means a plugin's file. */
export const pluginFileAddress = (src: string) =>
  linkDestination(src.replaceAll("\\", "/").replace(/[%#?]/g, encodeURIComponent))

/** A plugin's file as the link that embeds it. */
export const pluginLinkMarkdown = ({src, title}: {src: string; title?: string}) =>
  `[${linkLabel(title || baseName(src, "windows") || src)}](${pluginFileAddress(src)})`

const longestPath = 2048

/** Reads what says in JSON which file a plugin embeds; nothing when it can't be one. */
export function parsePluginEmbed(text: string): {plugin: string; src: string; title?: string} | undefined {
  let embed: unknown
  try {
    embed = JSON.parse(text)
  } catch {
    return
  }
  if (!isRecord(embed)) return
  const {plugin, src, title} = embed
  const isFile =
    typeof src === "string" && src.trim() && src.length <= longestPath && !/[\0-\x1f\x7f]/.test(src)
  const isPlugin = typeof plugin === "string" && /^[a-z][a-z\d-]{0,63}$/.test(plugin)
  if (!isPlugin || !isFile || (title !== undefined && typeof title !== "string")) return
  return {plugin, src, title}
}

/** What the HTML of a block refers to. Nothing of it is loaded: its document is never shown. */
function* referencesIn(html: string, plugins: Plugins): Generator<Omit<DocumentReference, "blockId">> {
  const {body} = new DOMParser().parseFromString(html, "text/html")
  for (const element of body.querySelectorAll("img[src], a[href]")) {
    if (element.matches("img")) {
      yield {kind: "image", target: element.getAttribute("src")!, label: element.getAttribute("alt") ?? ""}
      continue
    }
    const target = element.getAttribute("href")!
    const label = element.textContent ?? ""
    const embedded = pluginReferenceForLink(target, label, plugins)
    yield embedded ? {kind: "plugin", target: embedded.src, label} : {kind: "link", target, label}
  }
}

function embeddedFile({language, content}: AgentBlock): Omit<DocumentReference, "blockId"> | undefined {
  if (language !== "folivant-plugin") return undefined
  try {
    const file: unknown = JSON.parse(content)
    if (!isRecord(file) || typeof file["src"] !== "string") return undefined
    return {kind: "plugin", target: file["src"], label: String(file["title"] ?? "")}
  } catch {
    return undefined
  }
}

/** What a line may refer to something with: brackets, tags, bare addresses. */
const referring = /[[<@]|:\/\/|www\./i

/**
 * The images, links and embedded files of some blocks; each target once a block. Between the lines, where nothing is
 * found, it answers nothing, so that the caller can pause.
 * @param render makes HTML of a line, or of a block of HTML
 */
export function* readReferences(
  blocks: readonly AgentBlock[],
  render: (text: string, type: "inline" | "html_block") => string,
  plugins: Plugins,
): Generator<DocumentReference | undefined> {
  for (const block of blocks) {
    const found = new Set<string>()
    for (const {type, content} of block.tokens) {
      if ((type !== "inline" && type !== "html_block") || !referring.test(content)) continue
      for (const reference of referencesIn(render(content, type), plugins)) {
        if (found.has(reference.target)) continue
        found.add(reference.target)
        yield {blockId: block.id, ...reference}
      }
      yield undefined
    }
    const file = embeddedFile(block)
    if (file) yield {blockId: block.id, ...file}
  }
}
