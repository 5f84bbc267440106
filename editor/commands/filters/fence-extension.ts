import {extendFencesOnEdit} from "../fences/extend"
import {visualFilter} from "./visual-filter"

/** Keeps a line typed or pasted into a block of code from closing the block. */
export const fenceExtensionFilter = visualFilter(extendFencesOnEdit)
