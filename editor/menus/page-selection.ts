import {elementOf} from "../page-nodes"

const isCode = (node: Node | null | undefined) =>
  Boolean(elementOf(node)?.closest("code, pre, .qz-inline-code"))

/** Whether what is selected in a page begins and ends in code. */
export function isSelectionInCode(page: Document) {
  const {anchorNode, focusNode} = page.getSelection() ?? {}
  return isCode(anchorNode) && isCode(focusNode)
}
