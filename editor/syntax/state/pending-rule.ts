import {invertedEffects} from "@codemirror/commands"
import {type EditorState, StateEffect, StateField, type Transaction} from "@codemirror/state"
import {isLiteralBlock, nodeAt, outward} from "../nodes"
import {emptyMarksOf} from "./empty-marks"
import {visualModeFacet} from "./modes"

const ruleLine = /^ {0,3}-{3,}[ \t]*$/

/** Says at which line start a rule is being typed, or that none is. */
export const setPendingRule = StateEffect.define<number | null>({
  map: (position, changes) => (position === null ? null : changes.mapPos(position, -1)),
})

const isRuleLineStart = (state: EditorState, position: number) => {
  const line = state.doc.lineAt(position)
  return line.from === position && ruleLine.test(line.text)
}

const isInLiteralBlock = (state: EditorState, position: number) =>
  [...outward(nodeAt(state, position, -1))].some(isLiteralBlock)

/** The start of the line that typing has just made look like a rule. */
function typedRule({startState, state, changes}: Transaction): number | null {
  const {ranges, main} = state.selection
  if (startState.readOnly || ranges.length !== 1 || !main.empty) return null
  const line = state.doc.lineAt(main.head)
  if (line.number === 1 || !ruleLine.test(line.text)) return null
  let typedDash = false
  changes.iterChanges((_fromA, _toA, fromB, toB, inserted) => {
    typedDash ||= fromB >= line.from && toB <= line.to && inserted.toString().includes("-")
  })
  if (!typedDash || isInLiteralBlock(startState, changes.invertedDesc.mapPos(line.from))) return null
  return line.from
}

/** The start of the line on which the user is typing a rule: it stays text until Enter. */
export const pendingRuleField = StateField.define<number | null>({
  create: () => null,
  update(value, transaction) {
    const effect = transaction.effects.find(effect => effect.is(setPendingRule))
    if (effect) return effect.value
    const {state, changes, docChanged} = transaction
    if (!state.facet(visualModeFacet)) return null
    if (!docChanged) return value
    if (value !== null) {
      const mapped = changes.mapPos(value, -1)
      if (isRuleLineStart(state, mapped)) return mapped
    }
    const isTyping = transaction.isUserEvent("input.type") && !transaction.isUserEvent("input.type.compose")
    return isTyping ? typedRule(transaction) : null
  },
})

/** Whether a line looks like a rule and is none yet: its dashes are being typed, or its marks wait for text. */
export function isPendingRuleLine(state: EditorState, position: number) {
  const {from, to} = state.doc.lineAt(position)
  const marks = emptyMarksOf(state)
  return (
    state.field(pendingRuleField, false) === from || (marks !== null && marks.from >= from && marks.to <= to)
  )
}

/** Lets undo and redo bring back a rule as it was being typed. */
export const pendingRuleHistory = invertedEffects.of(({startState, state}) => {
  const before = startState.field(pendingRuleField, false) ?? null
  return before === (state.field(pendingRuleField, false) ?? null) ? [] : [setPendingRule.of(before)]
})
