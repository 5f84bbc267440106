import {Facet} from "@codemirror/state"

const anyTrue = {combine: (values: readonly boolean[]) => values.some(Boolean)}

/** Whether the editor shows the visual mode, not the Markdown source. */
export const visualModeFacet = Facet.define<boolean, boolean>(anyTrue)

/** Whether "$$" opens a block of display math. */
export const mathEnabledFacet = Facet.define<boolean, boolean>(anyTrue)
