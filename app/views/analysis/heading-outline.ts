import {cleanHeadingLabel, parseHeadingLine} from "../../../editor/markdown/heading-labels"
import type {OutlineNode} from "../../../packages/plugin-core"

/**
 * The headings of a Markdown source as a tree, numbered by their place in it. It reads number signs only, without a
 * parser: those inside fenced code count, underlined headings don't.
 */
export function parseHeadingOutline(text: string): OutlineNode[] {
  const root: OutlineNode = {id: 0, label: "", children: []}
  /** The heading above the next one at each level; deeper ones go away. */
  const open = [{level: 0, node: root}]
  const numbers: number[] = []
  let id = 0
  for (const [line] of text.matchAll(/(?<=^\ufeff?|[\r\n]) {0,3}#[^\r\n]*/g)) {
    const heading = parseHeadingLine(line)
    const label = heading && cleanHeadingLabel(heading.markdown)
    if (!label) continue
    const {level} = heading
    if (numbers.length >= level) {
      numbers.length = level
      numbers[level - 1]!++
    }
    while (numbers.length < level) numbers.push(1)
    while (open.at(-1)!.level >= level) open.pop()
    const node: OutlineNode = {id: ++id, label, prefix: numbers.join("."), children: []}
    open.at(-1)!.node.children.push(node)
    open.push({level, node})
  }
  return root.children
}
