import {type MarkdownConfig, TaskList} from "@lezer/markdown"

const [standard] = TaskList.parseBlock!

/** Items with a box. As for the renderer, there may be nothing behind it, not even a blank. */
export const Tasks: MarkdownConfig = {
  defineNodes: TaskList.defineNodes,
  parseBlock: [
    {
      ...standard!,
      leaf: (cx, leaf) => standard!.leaf!(cx, Object.create(leaf, {content: {value: `${leaf.content} `}})),
    },
  ],
}
