// Between brackets without an address marks show as they are written. Backslashes at brackets that are mere text prevent it.
import {language} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {nodeAt, outward} from "../../syntax"
import type {TextChange} from "./render"

/** Whether the text defines where a link like "[text][label]" leads: other programs know such links. */
function hasDefinition({doc}: EditorState, label: string): boolean {
  const definitions = doc.toString().matchAll(/^[ >]*(\[[^[\]]+\]):/gm)
  return [...definitions].some(([, defined]) => defined!.toLowerCase() === label.toLowerCase())
}

/** Brackets that are a footnote, the head of an alert, a table of contents or a task's box, whatever stands beside them. */
const hasMeaning = /^\[(?:[[^!]|toc\]|[ x]?\])/i

/** Whether brackets are mere text: no link, footnote, head of an alert or table of contents. */
function isBracketedText(state: EditorState, {from, to}: SyntaxNode): boolean {
  const text = state.sliceDoc(from, to)
  if (!text.endsWith("]") || hasMeaning.test(text)) return false
  const [label] = /^\[[^[\]]+\]/.exec(state.sliceDoc(to, state.doc.lineAt(to).to)) ?? []
  return !label || !hasDefinition(state, label)
}

/** Brackets without an address show all in them as it is written. Those around new marks are escaped. */
function escapeBrackets(state: EditorState, changes: readonly TextChange[]): TextChange[] {
  const brackets = new Set<number>()
  for (const {from, insert} of changes)
    for (const node of insert ? outward(nodeAt(state, from)) : []) {
      if (node.name !== "Link") continue
      const [opening, closing] = node.getChildren("LinkMark")
      const isWithin = closing && opening!.to <= from && closing.from >= from
      if (isWithin && isBracketedText(state, node)) brackets.add(opening!.from).add(closing.from)
    }
  const escaping = changes.map(change => {
    // A bracket with new marks on both sides is part of the change.
    let at = change.from - 1
    const escaped = (sign: string) => {
      at += 1 + state.sliceDoc(at + 1, change.to).indexOf(sign)
      return brackets.delete(at) ? `\\${sign}` : sign
    }
    return change.from < change.to ? {...change, insert: change.insert.replace(/[[\]]/g, escaped)} : change
  })
  // Behind a new mark in front of the closing bracket.
  return [...escaping, ...Array.from(brackets, from => ({from, to: from, insert: "\\"}))]
}

const escapedBrackets = /(?<![\\![\]])\\\[[^[\]\\]*\\\](?![[(:])/g

/** Where backslashes stand in a text in front of brackets that need none, since all between them is mere text. */
function needlessBackslashes(state: EditorState, text: string, position: number): number[] {
  const {parser} = state.facet(language)!
  for (const {0: escaped, index} of text.matchAll(escapedBrackets)) {
    const last = index + escaped.length - 2
    if (index >= position || last < position) continue
    const brackets = escaped.replaceAll("\\", "")
    const isText = parser.parse(`a ${brackets}`).toString() === "Document(Paragraph(Link(LinkMark,LinkMark)))"
    if (isText && !hasMeaning.test(brackets) && !hasDefinition(state, brackets)) return [index, last]
  }
  return []
}

/** The backslashes that brackets needed for the marks between them go with the last of those. */
function unescapeBrackets(state: EditorState, changes: readonly TextChange[]): TextChange[] {
  const changeSet = state.changes(changes)
  const doc = changeSet.apply(state.doc)
  const backslashes = new Set<number>()
  for (const {from} of changes) {
    const position = changeSet.mapPos(from)
    const line = doc.lineAt(position)
    for (const at of needlessBackslashes(state, line.text, position - line.from)) {
      const old = changeSet.invertedDesc.mapPos(line.from + at, 1)
      // What the changes bring stays.
      if (state.sliceDoc(old, old + 1) === "\\") backslashes.add(old)
    }
  }
  return Array.from(backslashes, from => ({from, to: from + 1, insert: ""}))
}

/** Changes to marks, with the backslashes that brackets around them need, and without those that they needed. */
export const withTextBrackets = (state: EditorState, changes: readonly TextChange[]): TextChange[] => [
  ...escapeBrackets(state, changes),
  ...unescapeBrackets(state, changes),
]
