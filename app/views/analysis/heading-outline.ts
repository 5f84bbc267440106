import {buildEditorOutline, type EditorOutlineNode} from "../../../editor/api/outline"
import type {MarkdownBlock, SyntaxOptions} from "../../../editor/markdown"
import {readBlocks} from "../../../editor/markdown/block-index/compute"
import {withLineFeeds} from "../../../packages/core"
import type {OutlineNode} from "../../../packages/plugin-core"

/** Characters that are parsed at once: what comes out takes fifty times their room. */
const PIECE_LENGTH = 1 << 20

/** The headings of a text of any length. */
function* headings(text: string, options: SyntaxOptions): Generator<MarkdownBlock> {
  let from = 0
  for (let length = PIECE_LENGTH; ; ) {
    // With the line break before it: three dashes open properties only where the text begins.
    const start = Math.max(0, from - 1)
    const blocks = readBlocks(text.slice(start, from + length), options)
    // It may go on behind the piece.
    const last = from + length < text.length ? blocks.pop() : undefined
    if (last && !blocks.length) {
      length *= 2
      continue
    }
    for (const block of blocks) if (block.level) yield {...block, from: start + block.from}
    if (!last) return
    from = start + last.from
    length = PIECE_LENGTH
  }
}

/** A heading as the window's outline has it. */
export const outlineNode = ({id, text, prefix, children}: EditorOutlineNode): OutlineNode => ({
  id,
  label: text,
  prefix: prefix.join("."),
  children: children.map(outlineNode),
})

/** The headings of a Markdown source, the same as those of its page. */
export const readHeadingOutline = (source: string, options: SyntaxOptions): OutlineNode[] =>
  buildEditorOutline(headings(withLineFeeds(source).replace(/^\ufeff/, ""), options)).children.map(
    outlineNode,
  )
