import type {StateInline} from "markdown-it"
import {type FormattingMarker, formattingMarkers} from "../formatting/delimiters"
import {FormattingRuns} from "../formatting/runs"

/** Formats the runs between marks that the standard emphasis rules get wrong: see `FormattingRuns`. */
export function htmlFormatting(markers: readonly FormattingMarker[], inlineHtml = true) {
  const firstCharacters = new Set(markers.map(marker => marker.charCodeAt(0)))
  let current: StateInline | undefined
  let runs: FormattingRuns

  return (state: StateInline, silent: boolean): boolean => {
    const {src: text, pos, posMax: end} = state
    if (!firstCharacters.has(text.charCodeAt(pos))) return false
    if (state !== current) {
      current = state
      runs = new FormattingRuns(text, markers, inlineHtml)
    }
    const match = runs.at(pos, end)
    if (!match) return false
    // Who looks ahead for the end of a link's text has to see the link in here: links don't nest.
    if (silent && match.link) return false
    if (!silent) {
      const {type, tag} = formattingMarkers[match.marker]
      state.push(`${type}_open`, tag, 1).markup = match.marker
      state.pos = match.innerFrom
      state.posMax = match.innerTo
      state.md.inline.tokenize(state)
      state.push(`${type}_close`, tag, -1).markup = match.marker
      state.posMax = end
    }
    state.pos = match.to
    return true
  }
}
