import {StateEffect, StateField} from "@codemirror/state"
import {Decoration, type DecorationSet, EditorView} from "@codemirror/view"
import {frontMatterNode, refreshVisualEffect, setSourceRange, type TextRange} from "../syntax"

const setFound = StateEffect.define<TextRange>()
const mark = Decoration.mark({class: "qz-document-search-match"})

/** Marks the place that the user came to from a list of places, until they go on. */
export const foundPlace = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(shown, {effects, docChanged, newSelection, startState}) {
    const found = effects.find(effect => effect.is(setFound))?.value
    if (found)
      return found.from < found.to ? Decoration.set(mark.range(found.from, found.to)) : Decoration.none
    return docChanged || !newSelection.eq(startState.selection) ? Decoration.none : shown
  },
  provide: field => EditorView.decorations.from(field),
})

/** Puts the caret behind a stretch, so that what is typed doesn't replace it. */
export function goToFound(view: EditorView, {from, to}: TextRange) {
  const properties = frontMatterNode(view.state)
  // Only as source they have a place for the caret.
  const source = properties && to <= properties.to ? {from: properties.from, to: properties.to} : null
  view.dispatch({
    selection: {anchor: to},
    effects: [
      setFound.of({from, to}),
      setSourceRange.of(source),
      refreshVisualEffect.of(),
      EditorView.scrollIntoView(from, {y: "center"}),
    ],
  })
  view.focus()
}
