import type {SyntaxNode} from "@lezer/common"

export const isFormatMark = (node: SyntaxNode) => node.name === "CodeMark" || isEmphasisMark(node)

/** Whether a node is a mark that counts as one only right beside text: of bold text, but not of code. */
export const isEmphasisMark = ({name}: SyntaxNode) => /^(?:Emphasis|Strikethrough|Highlight)Mark$/.test(name)
