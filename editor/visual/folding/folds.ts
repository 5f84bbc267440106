import {invertedEffects} from "@codemirror/commands"
import {
  type EditorSelection,
  type EditorState,
  type Extension,
  Prec,
  type Range,
  type StateEffect,
  StateField,
  type Text,
  type Transaction,
} from "@codemirror/state"
import {Decoration, type DecorationSet, EditorView} from "@codemirror/view"
import type {EditorContext, EditorWith} from "../../context"
import type {MarkdownIndex} from "../../markdown/block-index/records"
import {isComposing, isDragging, visualModeFacet} from "../../syntax"
import {searchMatchField} from "../search-match"
import {
  type BlockFold,
  blockFoldFacet,
  foldAt,
  foldBlockEffect,
  foldedRangesOf,
  unfoldEffect,
} from "./fold-state"
import {foldableRange, headingSections} from "./heading-sections"
import {FoldPlaceholderWidget} from "./placeholder"

interface Folds {
  ranges: DecorationSet
  /** By which the sections of folded headings were found last. */
  index?: MarkdownIndex
  /** The generation in which the remembered folds were read; none before that. */
  generation?: number
}

const noFolds: Folds = {ranges: Decoration.none}

type FoldTest = (from: number, to: number, fold: Decoration) => boolean

/** The same set where the test finds nothing to drop. */
function dropFolds(ranges: DecorationSet, test: FoldTest): DecorationSet {
  for (const cursor = ranges.iter(); cursor.value; cursor.next())
    if (test(cursor.from, cursor.to, cursor.value))
      return ranges.update({filter: (from, to, fold) => !test(from, to, fold)})
  return ranges
}

const isHeadingFold: FoldTest = (_from, _to, {spec}) => spec.heading

const createFold = (editor: EditorContext, {from, to, heading, label}: BlockFold, key?: string) =>
  Decoration.replace({
    block: true,
    heading,
    label,
    key,
    widget: heading ? undefined : new FoldPlaceholderWidget(editor, label),
  }).range(from, to)

/** Whether no text is left between two positions. */
function isBlank(doc: Text, from: number, to: number): boolean {
  for (let position = from; position <= to; ) {
    const line = doc.lineAt(position)
    if (line.text.slice(position - line.from, to - line.from).trim()) return false
    position = line.to + 1
  }
  return true
}

/** The folds of headings that the user has left in a document. */
function rememberedFolds(editor: EditorContext, state: EditorState, index: MarkdownIndex) {
  const folds: Range<Decoration>[] = []
  const {blockFolding} = editor
  if (!blockFolding) return folds
  for (const section of headingSections(index, state.doc.length).values()) {
    const range = blockFolding.isCollapsed(section.key) && foldableRange(state, section)
    if (range) folds.push(createFold(editor, {...range, heading: true, label: ""}, section.key))
  }
  return folds
}

/**
 * The folds of headings as these stand now, to the ends of their sections. A fold ends with its heading, and before it
 * would hide text that was to be seen.
 */
function followHeadings(
  editor: EditorContext,
  state: EditorState,
  ranges: DecorationSet,
  index: MarkdownIndex,
) {
  const ends = new Map<number, number>()
  for (const cursor = ranges.iter(); cursor.value; cursor.next())
    if (cursor.value.spec.heading) ends.set(cursor.from, cursor.to)
  if (!ends.size) return ranges
  const folds: Range<Decoration>[] = []
  for (const section of headingSections(index, state.doc.length).values()) {
    const end = ends.get(section.bodyFrom)
    const range = end === undefined ? undefined : foldableRange(state, section)
    if (range && !state.sliceDoc(end, range.to).trim())
      folds.push(createFold(editor, {...range, heading: true, label: ""}, section.key))
  }
  return dropFolds(ranges, isHeadingFold).update({add: folds, sort: true})
}

/** Brings folds in line with the headings, as soon as these are known. */
function settleFolds(editor: EditorContext, state: EditorState, folds: Folds): Folds {
  const index = state.facet(visualModeFacet) && !isComposing(state) ? editor.visualDocument(state) : undefined
  const generation = editor.visualGeneration
  if (!index || (index === folds.index && generation === folds.generation)) return folds
  if (generation === folds.generation)
    return {ranges: followHeadings(editor, state, folds.ranges, index), index, generation}
  const ranges = dropFolds(folds.ranges, isHeadingFold).update({
    add: rememberedFolds(editor, state, index),
    sort: true,
  })
  return {ranges, index, generation}
}

/** Whether a selection begins or ends in folded text, other than around all of it. */
const entersFold =
  ({ranges}: EditorSelection, isChanged: boolean): FoldTest =>
  (from, to, {spec}) => {
    const holds = (position: number) =>
      (spec.heading ? position >= from : position > from) && (isChanged ? position <= to : position < to)
    return ranges.some(
      range => !(range.from <= from && range.to >= to) && (holds(range.anchor) || holds(range.head)),
    )
  }

function updateFolds(editor: EditorContext, folds: Folds, transaction: Transaction): Folds {
  const {state, startState, changes, docChanged, selection, effects, reconfigured} = transaction
  if (!state.facet(visualModeFacet)) return noFolds
  let {ranges, index, generation} = folds
  if (reconfigured) ranges = dropFolds(ranges, (...fold) => !isHeadingFold(...fold))
  if (docChanged && ranges.size)
    ranges = dropFolds(ranges.map(changes), (from, to) => isBlank(state.doc, from, to))
  for (const effect of effects)
    if (effect.is(unfoldEffect)) {
      const position = effect.value
      ranges = dropFolds(ranges, (from, to) => from <= position && position < to)
    } else if (effect.is(foldBlockEffect) && effect.value.from < effect.value.to) {
      ranges = ranges.update({add: [createFold(editor, effect.value)]})
      index = undefined
    }
  const settled = settleFolds(editor, state, {ranges, index, generation})
  // While the pointer is pressed nothing moves under it.
  const isLookedAt = docChanged || (!isDragging(state) && (selection || isDragging(startState)))
  if (!isLookedAt || !settled.ranges.size) return settled
  return {...settled, ranges: dropFolds(settled.ranges, entersFold(state.selection, docChanged))}
}

const keysOf = ({ranges}: Folds) => {
  const keys = new Set<string>()
  for (const cursor = ranges.iter(); cursor.value; cursor.next())
    if (cursor.value.spec.key) keys.add(cursor.value.spec.key)
  return keys
}

/** Has the folds of headings remembered. */
const rememberFolds = (editor: EditorWith<"blockFolding">, field: StateField<Folds>) =>
  EditorView.updateListener.of(({startState, state}) => {
    const {blockFolding} = editor
    const [before, after] = [startState.field(field), state.field(field)]
    if (!blockFolding || before.ranges === after.ranges || before.generation !== after.generation) return
    const [old, current] = [keysOf(before), keysOf(after)]
    for (const key of old) if (!current.has(key)) blockFolding.setCollapsed(key, false)
    for (const key of current) if (!old.has(key)) blockFolding.setCollapsed(key, true)
  })

/** Undoing a deletion folds again what was folded in the text. */
const refoldOnUndo = invertedEffects.of(({startState, changes, newDoc}) => {
  const effects: StateEffect<BlockFold>[] = []
  if (!changes.empty)
    foldedRangesOf(startState).between(0, startState.doc.length, (from, to, {spec}) => {
      if (isBlank(newDoc, changes.mapPos(from, 1), changes.mapPos(to, -1)))
        effects.push(foldBlockEffect.of({from, to, heading: spec.heading, label: spec.label}))
    })
  return effects
})

/** The caret steps over a fold and the line breaks around it at once. */
const atomicFolds = EditorView.atomicRanges.of(({state}) => {
  const {length} = state.doc
  const atoms: Range<Decoration>[] = []
  for (const cursor = foldedRangesOf(state).iter(); cursor.value; cursor.next())
    if (cursor.value.spec.heading)
      atoms.push(cursor.value.range(Math.max(0, cursor.from - 1), Math.min(length, cursor.to + 1)))
  return Decoration.set(atoms, true)
})

/** Deleting across the edge of a fold shows first what it reaches into. */
const unfoldForDeletion = EditorView.domEventObservers({
  keydown({key}, view) {
    const {head, empty} = view.state.selection.main
    if (!empty || view.state.readOnly || (key !== "Backspace" && key !== "Delete")) return
    const fold = foldAt(view.state, key === "Backspace" ? head - 1 : head + 1)
    if (fold) view.dispatch({effects: unfoldEffect.of(fold.from)})
  },
})

/**
 * Blocks that the user has folded. Those below headings are remembered and stay through changes of mode and settings;
 * the others don't. Text in which the caret comes to stand is shown.
 */
export function blockFolding(editor: EditorContext): Extension {
  const field = StateField.define<Folds>({
    create: state => settleFolds(editor, state, noFolds),
    update: (folds, transaction) => updateFolds(editor, folds, transaction),
    provide: field =>
      blockFoldFacet.compute([field, searchMatchField], state => {
        const match = state.field(searchMatchField)
        const {ranges} = state.field(field)
        return match ? dropFolds(ranges, (from, to) => from < match.to && to > match.from) : ranges
      }),
  })
  return [
    field,
    // Before the widgets of what is hidden.
    Prec.highest(EditorView.decorations.compute([blockFoldFacet], foldedRangesOf)),
    atomicFolds,
    refoldOnUndo,
    unfoldForDeletion,
    rememberFolds(editor, field),
  ]
}
