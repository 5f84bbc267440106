import {frontMatterRange} from "../../../editor/markdown/front-matter/range"
import {parseHeadingLine} from "../../../editor/markdown/heading-labels"
import type {OutlineNode} from "../../../packages/plugin-core"
import {sourceLines} from "./source-lines"

/** The headings of a Markdown source as a tree, numbered by their place in it. Underlined ones don't count. */
export function parseHeadingOutline(source: string): OutlineNode[] {
  const root: OutlineNode = {id: 0, label: "", children: []}
  /** The heading above the next one at each level; deeper ones go away. */
  const open = [{level: 0, node: root}]
  const numbers: number[] = []
  const {endLine: propertiesEnd = -1} = frontMatterRange(source) ?? {}
  for (const {index, text, from, isCode} of sourceLines(source)) {
    const heading =
      isCode || index <= propertiesEnd ? undefined : parseHeadingLine(text.replace(/^\ufeff/, ""))
    if (!heading?.markdown) continue
    const {level, markdown} = heading
    if (numbers.length >= level) {
      numbers.length = level
      numbers[level - 1]!++
    }
    while (numbers.length < level) numbers.push(1)
    while (open.at(-1)!.level >= level) open.pop()
    const node: OutlineNode = {id: from, label: markdown, prefix: numbers.join("."), children: []}
    open.at(-1)!.node.children.push(node)
    open.push({level, node})
  }
  return root.children
}
