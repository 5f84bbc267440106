import {Facet} from "@codemirror/state"
import {isSyntaxEnabled, normalizeSyntaxOptions, type SyntaxOptions} from "../../markdown/syntax-options"

const anyTrue = {combine: (values: readonly boolean[]) => values.some(Boolean)}

/** Whether the editor shows the visual mode, not the Markdown source. */
export const visualModeFacet = Facet.define<boolean, boolean>(anyTrue)

/** Whether "$$" opens a block of display math. */
export const mathEnabledFacet = Facet.define<boolean, boolean>(anyTrue)

const allSyntax = normalizeSyntaxOptions()

/** The Markdown dialect that is in force. */
export const syntaxOptionsFacet = Facet.define<SyntaxOptions, SyntaxOptions>({
  combine: ([options]) => options ?? allSyntax,
  enables: self =>
    mathEnabledFacet.compute([self], state => isSyntaxEnabled(state.facet(self), "extended", "math")),
})
