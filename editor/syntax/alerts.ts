import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import type {TextRange} from "./nodes"

/** The mark that makes an alert of the quote that begins with it: "[!NOTE]" and the like. */
export interface AlertHead extends TextRange {
  /** In upper case. */
  type: string
  /** Nothing else stands on its line: only then the page shows a header in its place. */
  isAlone: boolean
}

const alertStart = /^(>[ \t]*)(\[!(note|tip|important|warning|caution)\])(.*)/i

export function alertHeadOf({doc}: EditorState, quote: SyntaxNode): AlertHead | undefined {
  const line = doc.lineAt(quote.from)
  const [, lead, mark, type, rest] = alertStart.exec(line.text.slice(quote.from - line.from)) ?? []
  if (!lead || !mark || !type) return
  const from = quote.from + lead.length
  return {from, to: from + mark.length, type: type.toUpperCase(), isAlone: !rest?.trim()}
}
