import {headingAsRead} from "../../../editor/markdown/heading-labels"
import type {OutlineNode} from "../../../packages/plugin-core"
import type {TreeRow} from "../../elements/tree/tree-row"

/** A heading in the panel. Its key is its place in the outline: "0.1" is the second one below the first. */
export interface OutlineRow extends TreeRow {
  node: OutlineNode
  /** The heading as it reads on the page. */
  label: string
}

/** All headings in the order of the text. */
export function outlineRows(nodes: readonly OutlineNode[]): OutlineRow[] {
  const rows: OutlineRow[] = []
  const add = (siblings: readonly OutlineNode[], level: number, above: string) => {
    for (const [at, node] of siblings.entries()) {
      const key = `${above}${at}`
      rows.push({
        key,
        level,
        node,
        label: headingAsRead(node.label),
        isOpen: node.children.length ? true : undefined,
      })
      add(node.children, level + 1, `${key}.`)
    }
  }
  add(nodes, 0, "")
  return rows
}

/** The rows that show while only the given ones are open. */
export function openRows(rows: readonly OutlineRow[], open: ReadonlySet<string>): OutlineRow[] {
  let closedLevel = Number.POSITIVE_INFINITY
  return rows.flatMap(row => {
    if (row.level > closedLevel) return []
    const isOpen = row.isOpen === undefined ? undefined : open.has(row.key)
    closedLevel = isOpen === false ? row.level : Number.POSITIVE_INFINITY
    return [isOpen === row.isOpen ? row : {...row, isOpen}]
  })
}
