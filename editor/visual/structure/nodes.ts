// What kind of block a syntax node is, and where its text ends.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {lastContentChild} from "../../commands/shared"

export const isHeading = (name: string) => /^(?:ATX|Setext)Heading\d$/.test(name)

export const headingLevel = (name: string) => (isHeading(name) ? Number(name.at(-1)) : 0)

/** Blocks whose text isn't Markdown. */
export const isRawBlock = (name: string) =>
  name === "FencedCode" || name === "CodeBlock" || name === "HTMLBlock"

export const isList = (name: string) => name === "BulletList" || name === "OrderedList"

const isContainer = (name: string) => name === "Blockquote" || name === "ListItem" || isList(name)

/** The position of a node's last character; in quotes and lists, that of the last block's. */
export function contentEnd(node: SyntaxNode): number {
  let inner = node
  while (isContainer(inner.name)) {
    const child = lastContentChild(inner)
    if (!child) return inner.from
    inner = child
  }
  return Math.max(inner.from, inner.to - 1)
}

export const lineNumberAt = (state: EditorState, position: number) => state.doc.lineAt(position).number
