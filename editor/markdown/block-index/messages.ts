import {ChangeSet, Text} from "@codemirror/state"
import {errorMessage} from "../../../packages/core"
import type {SyntaxOptions} from "../syntax-options"
import {computeMarkdownIndex} from "./compute"
import {type PackedIndex, packIndex} from "./packing"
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

/** A part of the text that the next request ends. Long texts are sent so, since a single message would take too long. */
export interface TextPart {
  part: string
}

export type IndexReply = {id: number} & (
  | {result: PackedIndex; error?: undefined}
  | {error: string; result?: undefined}
)

/** The worker's side: answers requests in their order and remembers the text between them. */
export function createIndexer(): (message: IndexRequest | TextPart) => IndexReply | undefined {
  let doc = Text.empty
  let parts = ""
  let last: MarkdownIndex | undefined
  return message => {
    if ("part" in message) {
      parts += message.part
      return
    }
    const {id, options, text, changes} = message
    try {
      doc = text === undefined ? ChangeSet.fromJSON(changes).apply(doc) : Text.of((parts + text).split("\n"))
      parts = ""
      const index = computeMarkdownIndex(doc.toString(), options)
      const result = packIndex(index, last)
      last = index
      return {id, result}
    } catch (error) {
      return {id, error: errorMessage(error)}
    }
  }
}
