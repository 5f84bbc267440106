import type {BlockContext, Line} from "@lezer/markdown"

/** Whether a line goes on in all quotes, lists and items that were open on the line before. */
export const continuesContainers = (cx: BlockContext, line: Line) =>
  (line as Line & {depth: number}).depth >= cx.depth
