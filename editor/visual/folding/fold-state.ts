import {type ChangeDesc, type EditorState, Facet, StateEffect} from "@codemirror/state"
import {Decoration, type DecorationSet} from "@codemirror/view"
import type {TextRange} from "../../syntax"

/** Whole lines that are hidden. */
export interface BlockFold extends TextRange {
  /** Whether they stand below a heading, which stays. For any other block a line with its label stands. */
  heading: boolean
  label: string
}

// Beside changes that follow others, the framework maps effects through an empty change of the former length.
const mapFold = (fold: BlockFold, changes: ChangeDesc): BlockFold =>
  changes.empty ? fold : {...fold, from: changes.mapPos(fold.from, -1), to: changes.mapPos(fold.to, 1)}

export const foldBlockEffect = StateEffect.define<BlockFold>({map: mapFold})

/** Shows what is folded at a position. */
export const unfoldEffect = StateEffect.define<number>({
  map: (position, changes) => (changes.empty ? position : changes.mapPos(position, 1)),
})

/** The folds that hide text now. */
export const blockFoldFacet = Facet.define<DecorationSet, DecorationSet>({
  combine: ([folds]) => folds ?? Decoration.none,
})

export const foldedRangesOf = (state: EditorState): DecorationSet => state.facet(blockFoldFacet)

/** The fold that holds a position. */
export function foldAt(state: EditorState, position: number): BlockFold | undefined {
  let fold: BlockFold | undefined
  foldedRangesOf(state).between(position, position, (from, to, {spec}) => {
    fold = {from, to, heading: spec.heading, label: spec.label}
  })
  return fold
}

/** The fold that hides what stands below a heading. */
export function headingFoldAfter(state: EditorState, headingEnd: number): BlockFold | undefined {
  const fold = foldAt(state, headingEnd + 1)
  return fold?.heading && fold.from === headingEnd + 1 ? fold : undefined
}
