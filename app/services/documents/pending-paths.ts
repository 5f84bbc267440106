import {shallowReactive} from "vue"

/** Documents with edits that the host may not know yet, by their paths. */
export const pendingPaths = shallowReactive(new Set<string>())

export function markPending(path: string, isPending: boolean) {
  if (isPending) pendingPaths.add(path)
  else pendingPaths.delete(path)
}
