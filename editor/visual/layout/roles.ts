import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {adjacentSibling, headingLevel, lineNumberAt} from "../../syntax"

/** The blocks at a document's start that themes may set apart, like the head of a paper. */
export interface DocumentRoles {
  title?: SyntaxNode
  abstractHeading?: SyntaxNode
  abstract?: SyntaxNode
}

/** The next block, unless empty paragraphs stand between the two. */
function blockRightAfter(state: EditorState, block: SyntaxNode): SyntaxNode | undefined {
  const next = adjacentSibling(block, 1)
  return next && lineNumberAt(state, next.from) < lineNumberAt(state, block.to) + 4 ? next : undefined
}

export function documentRoles(state: EditorState, top: SyntaxNode): DocumentRoles {
  const first = top.firstChild
  if (!first || lineNumberAt(state, first.from) !== 1) return {}
  const title = first.name === "FrontMatter" ? blockRightAfter(state, first) : first
  if (!title || headingLevel(title) !== 1) return {}
  const abstractHeading = blockRightAfter(state, title)
  if (!abstractHeading || headingLevel(abstractHeading) !== 2) return {title}
  const abstract = blockRightAfter(state, abstractHeading)
  return abstract?.name === "Paragraph" ? {title, abstractHeading, abstract} : {title, abstractHeading}
}
