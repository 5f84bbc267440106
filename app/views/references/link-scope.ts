import {watch} from "vue"
import type {LinkChange, LinkScope} from "../../../packages/core/channels/links"
import {linksApi} from "../../services"
import {useEditorPreferencesStore, useFileTreeStore} from "../../stores"

/** Where links of the window's documents lead to: the workspace, and whose notes go first in it. */
export const linkScope = (): LinkScope => ({
  root: useFileTreeStore().workDir ?? "",
  pathPriorities: [...useEditorPreferencesStore().wikiPathPriorities],
})

/** Hears when links may lead elsewhere, or files hold something else. Without a change, anything may be different. */
export function onIndexRefresh(listener: (change: Partial<LinkChange>) => void): () => void {
  const stops = [linksApi.onChange(listener), watch(linkScope, () => listener({}), {flush: "sync"})]
  return () => {
    for (const stop of stops) stop()
  }
}
