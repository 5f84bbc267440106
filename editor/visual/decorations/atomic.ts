import type {Decoration} from "@codemirror/view"

/** Ranges that the caret jumps over: widgets, blocks and hidden text, but not marks. */
export const isAtomic = ({spec}: Decoration) =>
  Boolean(spec.widget || spec.block) || Object.keys(spec).length === 0
