import type {EditorState} from "@codemirror/state"
import {ownTextStart} from "../../syntax"
import {formattableFrom} from "../inline-markup/blocks"
import {type Leaf, leavesWithin} from "./leaves"

/** A block of text without the head of an alert, which is drawn above it where it has a line to itself. */
export function withoutAlertHead(state: EditorState, leaf: Leaf): Leaf {
  const end = leaf.node ? formattableFrom(state, leaf.node, leaf) : leaf.from
  if (end === leaf.from || end === leaf.to || end < state.doc.lineAt(end).to) return leaf
  const from = ownTextStart(state, end + 1)
  return {...leaf, from, start: from}
}

/** The block of text around a position; a picture stands in a line of text as well. */
export function textAt(state: EditorState, position: number): Leaf | undefined {
  const leaf = leavesWithin(state, {from: position, to: position}).find(
    ({kind, node, start, to}) =>
      (kind === "text" || node?.name === "Paragraph") && position >= start && position <= to,
  )
  return leaf && withoutAlertHead(state, leaf)
}
