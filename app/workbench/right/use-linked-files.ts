/*
 * Keeps the links to and from the active file up to date for a view. It asks at once, then
 * whenever the path or the counting of wiki links changes or the index is refreshed.
 */
import {onScopeDispose, shallowRef, watch} from "vue"
import type {LinkedFiles} from "../../../packages/core/channels/links"
import {failureText} from "../../i18n"
import {linksApi} from "../../services"
import {useFileTreeStore} from "../../stores"
import {countsWikiLinks, linkScope, onIndexRefresh} from "../../views"

const none: LinkedFiles = {incoming: [], outgoing: []}

/** The links between the active file and others, as they are now. */
export function useLinkedFiles() {
  const tree = useFileTreeStore()
  const links = shallowRef(none)
  const error = shallowRef("")
  let query = 0

  async function refresh() {
    // Answers can come out of order. If query 1 ends after query 2 has begun, its number no longer
    // matches, and its result or failure is dropped.
    const own = ++query
    const path = tree.activeFile?.path
    const scope = linkScope()
    const isShown = Boolean(path && scope.root)
    try {
      const found = isShown ? await linksApi.linksOf(scope, path!) : none
      if (own !== query) return
      const isCounted = ({kind}: {kind: string}) => kind !== "wiki" || countsWikiLinks()
      links.value = {
        incoming: found.incoming.filter(isCounted),
        outgoing: found.outgoing.filter(isCounted),
      }
      error.value = ""
    } catch (failure) {
      // The links found before stay beside the message.
      if (own === query) error.value = failureText(failure)
    }
  }

  watch([() => tree.activeFile?.path, countsWikiLinks], refresh, {immediate: true})
  onScopeDispose(onIndexRefresh(refresh))
  return {links, error}
}
