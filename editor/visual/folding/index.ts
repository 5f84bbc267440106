export {CollapsedHeadingControl} from "./collapsed-heading"
export {
  type BlockFold,
  foldAt,
  foldBlockEffect,
  foldedRangesOf,
  headingFoldAfter,
  unfoldEffect,
} from "./fold-state"
export {blockFolding} from "./folds"
export {foldableRange, headingSections} from "./heading-sections"
export {createPlaceholder} from "./placeholder"
export {unfold} from "./unfold"
