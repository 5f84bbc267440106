/** The marks that format the text between two of them. */
export const formattingMarkers = {
  "**": {type: "strong", tag: "strong", node: "StrongEmphasis", mark: "EmphasisMark"},
  __: {type: "strong", tag: "strong", node: "StrongEmphasis", mark: "EmphasisMark"},
  "*": {type: "em", tag: "em", node: "Emphasis", mark: "EmphasisMark"},
  _: {type: "em", tag: "em", node: "Emphasis", mark: "EmphasisMark"},
  "==": {type: "mark", tag: "mark", node: "Highlight", mark: "HighlightMark"},
  "~~": {type: "s", tag: "s", node: "Strikethrough", mark: "StrikethroughMark"},
  "~": {type: "sub", tag: "sub", node: "Subscript", mark: "SubscriptMark"},
  "^": {type: "sup", tag: "sup", node: "Superscript", mark: "SuperscriptMark"},
} as const

export type FormattingMarker = keyof typeof formattingMarkers

/** The marks in force. Of two that match at a place, the first in the list is taken: "**" before "*". */
export const formattingDelimiters = (
  highlight: boolean,
  strikethrough: boolean,
  scripts: boolean,
): FormattingMarker[] => [
  "**",
  "__",
  "*",
  "_",
  ...(highlight ? (["=="] as const) : []),
  ...(strikethrough ? (["~~"] as const) : []),
  ...(scripts ? (["~", "^"] as const) : []),
]
