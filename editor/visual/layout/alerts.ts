import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"

/** How far into a quote its alert head may reach. */
const headLength = 128

const alertLine = /^(?:[ \t]*>)+[ \t]?\[!(NOTE|TIP|IMPORTANT|WARNING|CAUTION)\][ \t]*$/i

/** The type of an alert, in upper case, when a quote's first line holds nothing but an alert head. */
export function alertTypeOf(state: EditorState, quote: SyntaxNode): string | undefined {
  const to = Math.min(quote.from + headLength, state.doc.lineAt(quote.from).to)
  return alertLine.exec(state.sliceDoc(quote.from, to))?.[1]?.toUpperCase()
}
