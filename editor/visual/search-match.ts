import {StateEffect, StateField} from "@codemirror/state"
import {Decoration, EditorView} from "@codemirror/view"
import {refreshVisualEffect} from "../syntax"

export interface SearchMatch {
  from: number
  to: number
}

const setSearchMatch = StateEffect.define<SearchMatch | null>()
const matchMark = Decoration.mark({class: "qz-document-search-match"})

/** The match of a search that is being looked at. The visual mode neither hides nor replaces anything in it. */
export const searchMatchField = StateField.define<SearchMatch | null>({
  create: () => null,
  update(match, transaction) {
    const effect = transaction.effects.find(effect => effect.is(setSearchMatch))
    if (effect) return effect.value
    return transaction.docChanged ? null : match
  },
  provide: field =>
    EditorView.decorations.from(field, match =>
      match && match.from < match.to
        ? Decoration.set(matchMark.range(match.from, match.to))
        : Decoration.none,
    ),
})

/** Shows a match in a visual editor, or none any more. */
export function showQzEditorSearchMatch(
  view: EditorView,
  match: SearchMatch | null | undefined,
  scroll = false,
) {
  const current = view.state.field(searchMatchField, false)
  if (current === undefined || (!current && !match)) return
  view.dispatch({
    effects: [
      setSearchMatch.of(match ?? null),
      refreshVisualEffect.of(),
      ...(match && scroll ? [EditorView.scrollIntoView(match.from, {y: "center"})] : []),
    ],
  })
}
