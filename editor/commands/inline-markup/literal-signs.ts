// Code shows each sign as it is written. Text needs backslashes in front of those that would be marks there.
import {language, syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {TextRange} from "../../syntax"
import {withoutNeedlessEscapes} from "../clipboard/escapes"
import type {TextChange} from "./render"

/** Takes away what doesn't show of a text that becomes code: backslashes, and the brackets around addresses. */
export function unescapeSigns(state: EditorState, {from, to}: TextRange): TextChange[] {
  const changes: TextChange[] = []
  syntaxTree(state).iterate({
    from,
    to,
    enter({name, from: start, to: end}) {
      if (start < from || end > to) return
      if (name === "Escape" || name === "Autolink") changes.push({from: start, to: start + 1, insert: ""})
      if (name === "Autolink") changes.push({from: end - 1, to: end, insert: ""})
    },
  })
  return changes
}

/** Puts backslashes in front of the signs of code that becomes text. */
export function escapeSigns(state: EditorState, {from, to}: TextRange): TextChange[] {
  const text = state.sliceDoc(from, to)
  const escaped = withoutNeedlessEscapes(
    state.facet(language)!,
    text.replace(/[!-/:-@[-`{-~]/g, sign => `\\${sign}`),
  )
  const changes: TextChange[] = []
  let at = 0
  for (let index = 0; index < text.length; index++) {
    const isEscaped = escaped[at] === "\\" && escaped[at + 1] === text[index]
    if (isEscaped) changes.push({from: from + index, to: from + index, insert: "\\"})
    at += isEscaped ? 2 : 1
  }
  return changes
}
