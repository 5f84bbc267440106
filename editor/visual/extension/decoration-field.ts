import {StateField, type Transaction} from "@codemirror/state"
import {type Decoration, type DecorationSet, EditorView} from "@codemirror/view"
import type {EditorHost} from "../../api/host"
import {refreshVisualEffect, setSourceRange} from "../../commands/shared"
import {buildBlockDecorations} from "../decorations/blocks"
import {searchMatchField} from "../search-match"

/** Ranges that the caret jumps over: widgets, blocks and hidden text, but not marks. */
export const isAtomic = ({spec}: Decoration) =>
  Boolean(spec.widget || spec.block) || Object.keys(spec).length === 0

function mapSourceRange(host: EditorHost, {changes, docChanged, effects}: Transaction) {
  const range = host.sourceRange
  if (docChanged && range)
    host.sourceRange = {from: changes.mapPos(range.from, -1), to: changes.mapPos(range.to, -1)}
  for (const effect of effects) if (effect.is(setSourceRange)) host.sourceRange = effect.value
}

/** While the index is awaited, old decorations move along, without those that the change may have made wrong. */
function mapDecorations(host: EditorHost, old: DecorationSet, {changes, state}: Transaction) {
  const source = host.sourceRange
  const match = state.field(searchMatchField, false)
  const changed: {from: number; to: number}[] = []
  changes.iterChangedRanges((_fromA, _toA, from, to) => changed.push({from, to}))
  return old.map(changes).update({
    filter: (from, to, {spec}) =>
      !(source && to > source.from && from < source.to) &&
      !(match && (spec.widget || spec.block) && from < match.to && to > match.from) &&
      !changed.some(change => change.from <= to && change.to >= from),
  })
}

/**
 * The blocks that widgets stand for. They may cross lines, so they have to come from the state, for the whole
 * document; the visible lines are decorated by the view.
 */
export const visualDecorationField = (host: EditorHost) =>
  StateField.define<DecorationSet>({
    create: state => buildBlockDecorations(host, state),
    update(old, transaction) {
      const {docChanged, changes, state, effects, reconfigured} = transaction
      mapSourceRange(host, transaction)
      if (host.composing || (host.dragging && !docChanged)) return docChanged ? old.map(changes) : old
      if (!docChanged && !reconfigured && !effects.some(effect => effect.is(refreshVisualEffect))) return old
      return host.mode === "source" || host.visualDocument(state)
        ? buildBlockDecorations(host, state)
        : mapDecorations(host, old, transaction)
    },
    provide: field => [
      EditorView.decorations.from(field),
      EditorView.atomicRanges.of(view =>
        view.state.field(field).update({filter: (_from, _to, value) => isAtomic(value)}),
      ),
    ],
  })
