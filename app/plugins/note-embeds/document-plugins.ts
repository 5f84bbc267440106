/*
 * Offers the enabled plugins that have both an embed declaration and a runtime entry to a note's
 * editor. The store is read anew at each call, and the signature joins ids and builds, such as
 * "a:1,b:2", so that comparing two of them shows whether the list must be built again.
 */
import {h, render} from "vue"
import type {DocumentPlugin} from "../../../editor/options"
import {usePluginMarketStore} from "../../stores"
import {createEmbeddedPluginFile, embedTypeOf} from "./embedded-files"
import MarkdownPluginBlock from "./MarkdownPluginBlock.vue"

const embeddable = () =>
  usePluginMarketStore()
    .getEnabledPluginManifests()
    .filter(({markdownEmbed, runtimeEntry}) => markdownEmbed && runtimeEntry)

/** Changes whenever notes can embed other files, or the same ones otherwise. */
export const documentPluginSignature = () =>
  embeddable()
    .map(({id, build}) => `${id}:${build}`)
    .join()

/** The plugins whose files a note can embed. */
export const documentPlugins = (note: {readonly path: string}): DocumentPlugin[] =>
  embeddable().map(manifest => ({
    id: manifest.id,
    supportedExtensions: manifest.supportedExtensions,
    label: embedTypeOf(manifest)?.label ?? manifest.name,
    // Looked up when asked for, so an icon that arrives later is still found.
    icon: () => usePluginMarketStore().pluginFileIcons[manifest.id] || undefined,
    create: () => createEmbeddedPluginFile(note.path, manifest),
    mount(element, reference, readOnly) {
      render(h(MarkdownPluginBlock, {reference, manifest, documentPath: note.path, readOnly}), element)
      // Rendering null into the same element unmounts the block.
      return () => render(null, element)
    },
  }))
