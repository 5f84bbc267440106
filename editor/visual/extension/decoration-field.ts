/*
 * Holds the decorations of blocks for the whole document in the editor's state, beside `asked`,
 * which tells whether a new selection makes them stale. A transaction leaves this value as it is,
 * moves it through the changes, or has it built anew from the new state. The view gets the
 * decorations from here, and the atomic ones among them also as ranges that the caret steps over.
 */
import {StateField, type Transaction} from "@codemirror/state"
import {type DecorationSet, EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {isComposing, isDragging, refreshVisualEffect, sourceRangeOf, visualModeFacet} from "../../syntax"
import {buildBlockDecorations} from "../blocks"
import type {BlockDecorations} from "../blocks/pass"
import {changesAnswers} from "../blocks/selection-tests"
import {isAtomic} from "../decorations/atomic"
import {BlockWidget} from "../live-blocks/block-widget"
import {searchMatchField} from "../search-match"
import {showsOtherwise} from "./shows-otherwise"

/** While the index is awaited, old decorations move along, without those that the change may have made wrong. */
function mapDecorations(old: DecorationSet, {changes, state}: Transaction) {
  const source = sourceRangeOf(state)
  const match = state.field(searchMatchField, false)
  const changed: {from: number; to: number}[] = []
  changes.iterChangedRanges((_fromA, _toA, from, to) => changed.push({from, to}))
  // Touching counts as changed: with a block at 10 to 20, a character typed at 20 gives the range
  // 20 to 21, and the block goes unless its widget still shows the text now there. Overlap with
  // the source range or the match is strict, so a mere neighbour stays.
  return old.map(changes).update({
    filter: (from, to, {spec}) =>
      !(source && to > source.from && from < source.to) &&
      !(match && (spec.widget || spec.block) && from < match.to && to > match.from) &&
      (!changed.some(change => change.from <= to && change.to >= from) ||
        (spec.widget instanceof BlockWidget && spec.widget.shows(state.sliceDoc(from, to)))),
  })
}

/**
 * The blocks that widgets stand for. They may cross lines, so they have to come from the state, for the whole
 * document; the visible lines are decorated by the view.
 */
export const visualDecorationField = (editor: EditorContext) =>
  StateField.define<BlockDecorations>({
    create: state => buildBlockDecorations(editor, state),
    update(old, transaction) {
      const {docChanged, changes, startState, state, selection, effects, reconfigured} = transaction
      const moved = (decorations: DecorationSet) => ({decorations, asked: old.asked.map(changes)})
      // This has to come before the test for staleness, which would build anew. The first
      // transaction after a composition or drag is stale through `showsOtherwise`, so what was put
      // off is caught up then.
      if (isComposing(state) || (isDragging(state) && !docChanged))
        return docChanged ? moved(old.decorations.map(changes)) : old
      const isStale =
        docChanged ||
        reconfigured ||
        showsOtherwise(startState, state) ||
        effects.some(effect => effect.is(refreshVisualEffect)) ||
        (selection && changesAnswers(old.asked, startState.selection, selection))
      if (!isStale) return old
      // `asked` moves along too, so later selections are compared at the right places.
      return !state.facet(visualModeFacet) || editor.visualDocument(state)
        ? buildBlockDecorations(editor, state)
        : moved(mapDecorations(old.decorations, transaction))
    },
    provide: field => [
      EditorView.decorations.from(field, ({decorations}) => decorations),
      EditorView.atomicRanges.of(view =>
        view.state.field(field).decorations.update({filter: (_from, _to, value) => isAtomic(value)}),
      ),
    ],
  })
