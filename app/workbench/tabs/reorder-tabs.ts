/**
 * The order of tabs after one of them was dropped beside another; pinned tabs stay together in front.
 * @param after whether the tab lands behind the target
 * @returns a new list; an unchanged copy when either path is missing or both are the same
 */
export function reorderTabs(
  paths: readonly string[],
  moving: string,
  target: string,
  after: boolean,
  isPinned: (path: string) => boolean,
): string[] {
  const order = [...paths]
  const from = order.indexOf(moving)
  const at = order.indexOf(target)
  if (from < 0 || at < 0 || from === at) return order
  const pinnedCount = order.filter(isPinned).length
  const firstUnpinned = order.findIndex(path => !isPinned(path))
  let index = at + Number(after)
  if (isPinned(moving) !== isPinned(target)) {
    if (isPinned(moving)) index = pinnedCount
    else index = firstUnpinned < 0 ? order.length : firstUnpinned
  }
  order.splice(from, 1)
  order.splice(from < index ? index - 1 : index, 0, moving)
  return order
}
