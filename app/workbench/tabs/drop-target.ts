interface TabBox {
  path: string
  left: number
  right: number
}

export interface DropTarget {
  path: string
  /** Behind the tab instead of in front of it. */
  after: boolean
}

/** How far beside a tab the pointer still means it. */
const REACH = 28

/** The tab that a pointer at `x` drops beside; boxes in the order of the row. */
export function dropTargetAt(x: number, boxes: readonly TabBox[]): DropTarget | undefined {
  const distance = ({left, right}: TabBox) => Math.max(left - x, x - right, 0)
  let nearest: TabBox | undefined
  for (const box of boxes) if (!nearest || distance(box) < distance(nearest)) nearest = box
  if (!nearest || distance(nearest) > REACH) return undefined
  return {path: nearest.path, after: x > (nearest.left + nearest.right) / 2}
}

/** Keeps pinned tabs together: a drop in the other group lands at the border between the two. */
export function withinGroup(
  target: DropTarget,
  moving: string,
  order: readonly string[],
  isPinned: (path: string) => boolean,
): DropTarget | undefined {
  if (isPinned(moving) === isPinned(target.path)) return target
  if (isPinned(moving)) {
    const last = order.findLast(isPinned)
    return last === undefined ? undefined : {path: last, after: true}
  }
  const first = order.find(path => !isPinned(path))
  return first === undefined ? undefined : {path: first, after: false}
}
