import {ChangeSet, Text} from "@codemirror/state"
import type {SyntaxOptions} from "../syntax-options"
import {computeMarkdownIndex} from "./compute"
import type {MarkdownIndex} from "./records"

/** Asks for the index of a text, or of the text of the message before with some changes. */
export type IndexRequest = {id: number; options: SyntaxOptions} & (
  | {text: string; changes?: undefined}
  | {
      /** A change set in the editing framework's JSON form. */
      changes: unknown
      text?: undefined
    }
)

export type IndexReply = {id: number} & (
  | {result: MarkdownIndex; error?: undefined}
  | {error: string; result?: undefined}
)

/** The worker's side: answers requests in their order and remembers the text between them. */
export function createIndexer(): (request: IndexRequest) => IndexReply {
  let doc = Text.empty
  return ({id, options, text, changes}) => {
    try {
      doc = text === undefined ? ChangeSet.fromJSON(changes).apply(doc) : Text.of(text.split("\n"))
      return {id, result: computeMarkdownIndex(doc.toString(), options)}
    } catch (error) {
      return {id, error: error instanceof Error ? error.message : String(error)}
    }
  }
}
