/** A heading with the headings below it. */
export interface EditorOutlineNode {
  /** Start of the heading in the document; -1 for the root. */
  id: number
  /** 1 to 6; 0 for the root. */
  level: number
  /** The place among the siblings, counted from 1, behind those of all headings above. */
  prefix: number[]
  text: string
  children: EditorOutlineNode[]
}

interface OutlineBlock {
  from: number
  level?: number
  heading?: string
  tokens: readonly {type: string; content: string}[]
}

/** The headings of a block list as a tree below a root that stands for the document. */
export function buildEditorOutline(blocks: Iterable<OutlineBlock>): EditorOutlineNode {
  const root: EditorOutlineNode = {id: -1, level: 0, prefix: [], text: "ROOT", children: []}
  const open = [root]
  for (const {from, level, heading, tokens} of blocks) {
    if (!level) continue
    while (open.length > 1 && open.at(-1)!.level >= level) open.pop()
    const parent = open.at(-1)!
    const text = heading ?? tokens.find(({type}) => type === "inline")?.content ?? ""
    const node = {id: from, level, prefix: [...parent.prefix, parent.children.length + 1], text, children: []}
    parent.children.push(node)
    open.push(node)
  }
  return root
}
