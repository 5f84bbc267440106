import type {Tree} from "@lezer/common"
import type {DecorationList} from "../decoration-list"
import type {VisibleLine} from "./pass"

/** Blocks that show as plain source, line by line, where no widget stands for them. */
const lineClasses: Readonly<Record<string, string>> = {
  FrontMatter: "qz-front-matter-source",
  Table: "qz-table-source",
}

/** Gives the lines of such blocks their class, and answers the lines that are left to decorate. */
export function sourceBlocks(tree: Tree, list: DecorationList, lines: readonly VisibleLine[]): VisibleLine[] {
  const others: VisibleLine[] = []
  const sources: VisibleLine[] = []
  for (const line of lines) {
    const block = tree.topNode.childAfter(line.from)
    const className = block && block.from <= line.to ? lineClasses[block.name] : undefined
    if (!className) others.push(line)
    else if (!list.replaced.covers(line.from, line.to)) {
      list.line(line.from, {class: className})
      sources.push(line)
    }
  }
  for (const {from, to} of sources) list.replaced.add({from, to})
  return others
}
