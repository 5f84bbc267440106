import {invertedEffects} from "@codemirror/commands"
import {type ChangeDesc, type EditorState, MapMode, StateEffect, StateField} from "@codemirror/state"

/** A line end that breaks the line within its paragraph: two or more blanks, or an unescaped backslash. */
export const hardBreakPattern = /(?: {2,}|(?<!\\)(?:\\\\)*\\)$/

/** Length of the mark that breaks a line: only the last two of several blanks count. Mere line ends have none. */
export const breakWidth = (text: string) => (hardBreakPattern.test(text) ? (text.endsWith("\\") ? 1 : 2) : 0)

/** Follows the line feed at a position; nothing once that line feed is deleted. */
const mapLineFeed = (position: number, changes: ChangeDesc) =>
  changes.mapPos(position, 1, MapMode.TrackAfter) ?? undefined

/** Registers the line feed at a position as entered by the user as a hard break. */
export const addHardBreak = StateEffect.define<number>({map: mapLineFeed})

const setHardBreaks = StateEffect.define<readonly number[]>({
  map: (positions, changes) => positions.flatMap(position => mapLineFeed(position, changes) ?? []),
})

function isHardBreak(state: EditorState, position: unknown): position is number {
  if (!Number.isInteger(position)) return false
  const offset = position as number
  if (offset < 0 || offset >= state.doc.length) return false
  const line = state.doc.lineAt(offset)
  return line.to === offset && hardBreakPattern.test(line.text)
}

const noBreaks: readonly number[] = []

/** The line feeds that the user entered as hard breaks: the line after one belongs to the same paragraph. */
export const hardBreaksField = StateField.define<readonly number[]>({
  create: () => noBreaks,
  update(value, transaction) {
    let positions = value
    if (transaction.docChanged && positions.length)
      positions = positions.flatMap(position => mapLineFeed(position, transaction.changes) ?? [])
    for (const effect of transaction.effects)
      if (effect.is(setHardBreaks)) positions = effect.value
      else if (effect.is(addHardBreak) && !positions.includes(effect.value))
        positions = [...positions, effect.value]
    if (!positions.length) return noBreaks
    if (!transaction.docChanged && !transaction.effects.length) return positions
    return positions.filter(position => isHardBreak(transaction.state, position))
  },
  toJSON: positions => [...positions],
  fromJSON: (json: unknown, state) =>
    Array.isArray(json) ? json.filter(position => isHardBreak(state, position)) : noBreaks,
})

/** Lets undo and redo bring back the hard breaks that were registered then. */
export const hardBreakHistory = invertedEffects.of(transaction => {
  const before = transaction.startState.field(hardBreaksField, false) ?? noBreaks
  const touched = transaction.effects.some(effect => effect.is(addHardBreak) || effect.is(setHardBreaks))
  return touched || (transaction.docChanged && before.length) ? [setHardBreaks.of(before)] : []
})
