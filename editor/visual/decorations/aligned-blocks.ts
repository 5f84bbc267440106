import type {MarkdownIndex} from "../../markdown/block-index/records"
import type {TextRange} from "../../syntax"

interface AlignedBlocks extends TextRange {
  align: string
}

const frame = /<(\/?)(div|center)(?=[\s>])([^>]*)>/gi
const aligned = new WeakMap<MarkdownIndex, readonly AlignedBlocks[]>()

/** The blocks between the tags of an element that aligns them, as in `<div align="center">`. */
function alignedBlocks({blocks}: MarkdownIndex): readonly AlignedBlocks[] {
  const found: AlignedBlocks[] = []
  const open: {from: number; align?: string}[] = []
  for (const {type, from, to, content = ""} of blocks)
    if (type === "html_block")
      for (const [, isEnd, name, attributes] of content.matchAll(frame)) {
        const written = /\balign\s*=\s*["']?(left|center|right)\b/i.exec(attributes!)?.[1]
        if (!isEnd) open.push({from: to, align: /center/i.test(name!) ? "center" : written?.toLowerCase()})
        else {
          const start = open.pop()
          if (start?.align && start.from < from) found.push({from: start.from, to: from, align: start.align})
        }
      }
  return found
}

/** How the HTML around a block aligns it, if it does. */
export function alignmentAt(index: MarkdownIndex | undefined, position: number): string | undefined {
  if (!index) return
  let ranges = aligned.get(index)
  if (!ranges) aligned.set(index, (ranges = alignedBlocks(index)))
  // The innermost element ends first.
  return ranges.find(({from, to}) => from < position && position < to)?.align
}
