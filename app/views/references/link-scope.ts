import {watch} from "vue"
import type {LinkChange, LinkScope} from "../../../packages/core/channels/links"
import {linksApi} from "../../services"
import {useEditorPreferencesStore, useFileTreeStore} from "../../stores"

/** Where links of the window's documents lead to: the workspace, and whose notes go first in it. */
export const linkScope = (): LinkScope => ({
  root: useFileTreeStore().workDir ?? "",
  pathPriorities: [...useEditorPreferencesStore().wikiPathPriorities],
})

/** Whether notes may link to each other by their names. */
export function countsWikiLinks(): boolean {
  const {extended} = useEditorPreferencesStore().syntaxOptions
  return extended.enabled && extended.items["wiki_links"] !== false
}

/** Hears when links may lead elsewhere, or files hold something else. Without a change, anything may be different. */
export function onIndexRefresh(listener: (change: Partial<LinkChange>) => void): () => void {
  const stops = [linksApi.onChange(listener), watch(linkScope, () => listener({}), {flush: "sync"})]
  return () => {
    for (const stop of stops) stop()
  }
}
