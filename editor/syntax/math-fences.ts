/*
 * Copies a range of the document with `$$` in place of the fences of closed math code blocks.
 * Blocks come in document order, and each replacement first copies the text since the last one, so
 * `position` only moves forward.
 */
import {syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import {fenceLanguage, isMathLanguage} from "../markdown"
import {closingFence, isMathBlock} from "./nodes"

/** The text of a range with "$$" for the fences of formulas that are written as code, as other programs expect. */
export function mathFencesToDollars(state: EditorState, from: number, to: number): string {
  let text = ""
  let position = from
  const replace = (start: number, end: number) => {
    text += `${state.sliceDoc(position, start)}$$`
    position = end
  }
  syntaxTree(state).iterate({
    from,
    to,
    enter({node}) {
      if (node.name !== "FencedCode") return
      const info = node.getChild("CodeInfo")
      const closing = closingFence(node)
      const language = info ? fenceLanguage(state.sliceDoc(info.from, info.to)) : ""
      // A block that the range cuts keeps its fences.
      if (
        closing &&
        node.from >= from &&
        node.to <= to &&
        !isMathBlock(state, node) &&
        isMathLanguage(language)
      ) {
        // Replacing up to the line's end removes the language name too.
        replace(node.from, state.doc.lineAt(node.from).to)
        replace(closing.from, closing.to)
      }
      return false
    },
  })
  return text + state.sliceDoc(position, to)
}
