import type {StateInline} from "markdown-it"
import type {FormattingMarker} from "../formatting/delimiters"
import {formattingMarkers} from "../formatting/delimiters"
import {scanFormattingDelimiter, takesOver} from "../formatting/scan"
import {type ScanBudget, scanBudget} from "../scan-budget"

/** Formats the runs between marks that the standard emphasis rules get wrong: see `takesOver`. */
export function htmlFormatting(markers: readonly FormattingMarker[], inlineHtml = true) {
  const firstCharacters = new Set(markers.map(marker => marker.charCodeAt(0)))
  let scanned: StateInline | undefined
  let budget: ScanBudget

  return (state: StateInline, silent: boolean): boolean => {
    const {src: text, pos, posMax: end} = state
    if (!firstCharacters.has(text.charCodeAt(pos))) return false
    if (state !== scanned) {
      scanned = state
      budget = scanBudget(text.length)
    }
    const match = scanFormattingDelimiter(text, pos, markers, {end, budget})
    if (!match || !takesOver(match, inlineHtml)) return false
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
