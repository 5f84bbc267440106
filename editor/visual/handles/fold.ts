import type {EditorView} from "@codemirror/view"
import {beginningOf} from "../../../packages/core"
import type {EditorWith} from "../../context"
import {headingLevel, setSourceRange, topNode} from "../../syntax"
import {
  type BlockFold,
  foldAt,
  foldableRange,
  foldBlockEffect,
  headingFoldAfter,
  headingSections,
  unfold,
} from "../folding"
import {holdInPlace} from "../live-blocks/scroll-anchor"
import {focusQuietly} from "../navigation/caret"
import {type BlockTarget, isHeadingTarget} from "./target"

/** Where the section of a heading ends, by the syntax tree: for texts whose headings aren't known yet. */
function sectionEnd({view: {state}}: EditorWith<"view">, {from, to}: BlockTarget) {
  const heading = topNode(state).childAfter(from)
  for (let next = heading?.nextSibling; heading && next; next = next.nextSibling)
    if (headingLevel(next) && headingLevel(next) <= headingLevel(heading)) return next.from
  return Math.max(to, state.doc.length)
}

/** What folding a block hides; nothing where that would hide nothing. */
export function foldOf(
  editor: EditorWith<"view" | "visualDocument">,
  target: BlockTarget,
): BlockFold | undefined {
  const {state} = editor.view
  const {from, to} = target
  const label = beginningOf(state.sliceDoc(from, to).replace(/\s+/g, " ").trim(), 96)
  if (!isHeadingTarget(target))
    return label
      ? {from: state.doc.lineAt(from).from, to: state.doc.lineAt(to).to, heading: false, label}
      : undefined
  const index = editor.visualDocument(state)
  const section = index && headingSections(index, state.doc.length).get(from)
  const bodyFrom = Math.min(state.doc.length, state.doc.lineAt(to).to + 1)
  const range = foldableRange(state, section ?? {bodyFrom, end: sectionEnd(editor, target)})
  return range && {...range, heading: true, label}
}

/** The fold that hides a block or what stands below its heading. */
export const foldStandingFor = ({state}: EditorView, target: BlockTarget) =>
  isHeadingTarget(target)
    ? headingFoldAfter(state, state.doc.lineAt(target.to).to)
    : foldAt(state, target.from)

/** Folds a block, or shows it again. */
export function toggleFold(editor: EditorWith<"view" | "visualDocument">, target: BlockTarget) {
  const {view} = editor
  const standing = foldStandingFor(view, target)
  if (standing) return unfold(view, standing.from)
  const fold = foldOf(editor, target)
  if (!fold) return
  const {main} = view.state.selection
  const isInside = main.to >= fold.from && main.from <= fold.to
  const caret = fold.heading ? target.from : fold.from
  view.dispatch({
    selection: isInside ? {anchor: caret} : undefined,
    effects: [foldBlockEffect.of(fold), setSourceRange.of(null), holdInPlace(view, target.from)],
  })
  if (isInside && !fold.heading) focusPlaceholder(view, fold.from)
}

/** A caret beside what stands for a block would not show. */
function focusPlaceholder(view: EditorView, position: number) {
  for (const button of view.contentDOM.querySelectorAll<HTMLElement>(".qz-block-fold-placeholder"))
    if (view.posAtDOM(button) === position) focusQuietly(button)
}
