import {pluginFileAddress, pluginLinkMarkdown, pluginReferenceForLink} from "../../agent/references"
import type {EditorContext, EditorWith} from "../../context"
import {MountedBlockWidget, type MountedContent} from "../live-blocks/mounted-block"
import {mountReferenceBlock} from "./reference-block"

/** A file of a plugin that a document shows. */
interface PluginEmbed {
  plugin: string
  src: string
  title?: string
}

/** The file that a link embeds, if a plugin shows files of its kind. */
export function embedOfLink(
  {documentPlugins, parser}: EditorWith<"documentPlugins" | "parser">,
  link: string,
): PluginEmbed | undefined {
  // Most links don't even mention such a file: parsing them all at each key would take its time.
  const text = link.toLowerCase()
  const isMentioned = documentPlugins.some(({supportedExtensions}) =>
    supportedExtensions.some(ending => text.includes(ending.toLowerCase())),
  )
  const found = isMentioned ? parser.inlineLink(link) : undefined
  return (found && pluginReferenceForLink(found.href, found.text, documentPlugins)) ?? undefined
}

/** Stands for a plugin's file and lets the plugin show it. Without the plugin, its name is there. */
export function pluginEmbedWidget(editor: EditorContext, embed: PluginEmbed, source: string) {
  const {src, title = ""} = embed
  const plugin = editor.documentPlugins.find(({id}) => id === embed.plugin)
  // While the application works with the text, the card stays: it may be what asked for that work.
  const isReadOnly = !editor.acceptsResults
  const content: MountedContent = {
    key: `plugin:${embed.plugin}:${Boolean(plugin)}:${isReadOnly}:${editor.preferences.locale}`,
    className: "qz-plugin-embed",
    mount(view, element, replace) {
      if (!plugin) {
        element.textContent = title || src
        return undefined
      }
      const block = {
        source,
        // Older notes say it in a fence.
        shownSource: source.startsWith("[") ? source : pluginLinkMarkdown(embed),
        label: title || plugin.label,
        icon: plugin.icon(),
        title,
        path: src,
        reference: {target: pluginFileAddress(src), syntax: "markdown" as const},
        rewrite: (title: string, src: string) => pluginLinkMarkdown({title, src}),
        ownsFile: true,
        mount: (body: HTMLElement) => plugin.mount(body, {src, title}, isReadOnly),
      }
      return mountReferenceBlock(editor, view, element, block, replace)
    },
  }
  return new MountedBlockWidget(editor, source, content)
}
