// Where a caret can stand in a small text, and what can be selected there.
import {type EditorState, Transaction} from "@codemirror/state"
import {clampCaretToContent, lineContentStart, nodeAt, outward} from "../../editor/syntax"
import {open} from "../writing/edits"

/** Each capital of a small text as a letter of its own: those that are copied, and those that are there already. */
const alphabets = {copied: 0x4e00, there: 0x5000}

export const openText = (text: string, alphabet: keyof typeof alphabets) =>
  open(text.replace(/[A-Z]/g, letter => String.fromCharCode(alphabets[alphabet] + letter.charCodeAt(0))))

export const typedLetter = "\uac00"

/** Copied letters as capitals, those that were there as small ones. */
export const shown = (text: string) =>
  text
    .replace(/[\u4e41-\u4e5a]/g, letter => String.fromCharCode(letter.charCodeAt(0) - 0x4e00))
    .replace(/[\u5041-\u505a]/g, letter => String.fromCharCode(letter.charCodeAt(0) - 0x5000 + 32))
    .replaceAll(typedLetter, "★")

export function marked(state: EditorState) {
  const {from, to, empty} = state.selection.main
  const text = state.doc.toString()
  return shown(`${text.slice(0, from)}‸${empty ? "" : `${text.slice(from, to)}‸`}${text.slice(to)}`)
}

export const select = (state: EditorState, anchor: number, head = anchor) =>
  state.update({selection: {anchor, head}, filter: false, annotations: Transaction.addToHistory.of(false)})
    .state

/** A table has inputs of its own in its cells. In lists and quotes it shows as it is written: there text stands between bars. */
function isBesideCells(state: EditorState, place: number) {
  const nodes = ([-1, 1] as const).map(side => [...outward(nodeAt(state, place, side))])
  const table = nodes.flat().find(({name}) => name === "Table")
  const isInCell = nodes.flat().some(({name}) => name === "TableCell")
  return table !== undefined && (table.parent?.name === "Document" || !isInCell)
}

const drawn = /^(?:Table|HorizontalRule|FrontMatter|HTMLBlock)$/

/** What is drawn is there as a whole. */
const isDrawn = (state: EditorState, place: number) =>
  ([1, -1] as const).some(side => [...outward(nodeAt(state, place, side))].some(({name}) => drawn.test(name)))

/** Where a caret can stand, but for the middle of signs. */
function places(state: EditorState): number[] {
  const found = new Set<number>()
  const {length} = state.doc
  for (let position = 0; position <= length; position++) {
    // As it comes from elsewhere: in a heading's mark only those stand who go there.
    const place = clampCaretToContent(state, position, position < length / 2 ? length + 1 : -1)
    const line = state.doc.lineAt(place)
    // An alert's label is drawn, and a line break's sign belongs to the break.
    if (/\[!/.test(line.text) || state.sliceDoc(line.from, place).endsWith("\\")) continue
    if (isBesideCells(state, place)) continue
    const beside = state.sliceDoc(Math.max(line.from, place - 1), place + 1)
    const isLineStart = place === (lineContentStart(state, place)?.to ?? line.from)
    if (place === line.to || isLineStart || /[\s\u4e00-\ud7a3]/.test(beside)) found.add(place)
  }
  return [...found].sort((a, b) => a - b)
}

/** Where text can be pasted. */
export const caretPlaces = (state: EditorState) => places(state).filter(place => !isDrawn(state, place))

/** Each line without a selection, each line and block, several of them, and all that is short. */
export function* selections(start: EditorState): Generator<EditorState> {
  const all = places(start)
  const lines = new Map<number, number[]>()
  for (const place of all) {
    const {number} = start.doc.lineAt(place)
    lines.set(number, [...(lines.get(number) ?? []), place])
  }
  const edges = [...lines.values()]
  for (const line of edges) {
    yield select(start, line[Math.floor(line.length / 2)]!)
    if (line.length > 1) yield select(start, line[0]!, line.at(-1)!)
  }
  for (const [index, line] of edges.entries())
    for (const next of edges.slice(index + 1)) {
      yield select(start, line[0]!, next[0]!)
      yield select(start, line[0]!, next.at(-1)!)
    }
  // Who selects nothing but bars between cells wants those.
  for (const [index, from] of all.entries())
    for (const to of all.slice(index + 1, index + 4))
      if (!/^[ |\n-]*\|[ |\n-]*$/.test(start.sliceDoc(from, to))) yield select(start, from, to)
}
