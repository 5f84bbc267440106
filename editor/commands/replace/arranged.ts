import {Annotation} from "@codemirror/state"

/** Marks a change that fits the blocks around it already: it is applied as it is. */
export const arranged = Annotation.define<true>()
