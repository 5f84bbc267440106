/*
 * Adds two inline rules that share a set of first characters and one `FormattingRuns` for the text
 * at hand. The first wraps a run in tags and parses its inside again; the second handles raised
 * and lowered text, whose inside stays plain.
 */
import type {StateInline} from "markdown-it"
import {type FormattingMarker, formattingMarkers} from "../formatting/delimiters"
import {FormattingRuns} from "../formatting/runs"
import type {Tokenizer} from "../tokens"

/**
 * Text between script marks skips the inline parser, so its backslashes before ASCII punctuation
 * or a blank are removed here.
 */
const escapedSign = /\\([ !-/:-@[-`{-~])/g

/**
 * Formats the runs between marks that the standard emphasis rules get wrong, and raised and lowered text: see
 * `FormattingRuns`.
 */
export function htmlFormatting(
  {inline}: Tokenizer,
  markers: readonly FormattingMarker[],
  inlineHtml: boolean,
  math: boolean,
) {
  const firstCharacters = new Set(markers.map(marker => marker.charCodeAt(0)))
  let current: StateInline | undefined
  let runs: FormattingRuns
  const runsOf = (state: StateInline) => {
    // Positions belong to one source text, so a new state needs new runs. Both rules ask at many
    // positions and share the result.
    if (state !== current) {
      current = state
      runs = new FormattingRuns(state.src, markers, inlineHtml, math)
    }
    return runs
  }

  function formatting(state: StateInline, silent: boolean): boolean {
    const {src: text, pos, posMax: end} = state
    if (!firstCharacters.has(text.charCodeAt(pos))) return false
    const match = runsOf(state).at(pos, end)
    if (!match) return false
    // Who looks ahead for the end of a link's text has to see the link in here: links don't nest.
    if (silent && match.link) return false
    if (!silent) {
      const {type, tag} = formattingMarkers[match.marker]
      state.push(`${type}_open`, tag, 1).markup = match.marker
      state.pos = match.innerFrom
      // The nested parse stops before the closing marks because the end is moved inwards. It is
      // put back afterwards, or the text behind the run would be lost.
      state.posMax = match.innerTo
      state.md.inline.tokenize(state)
      state.push(`${type}_close`, tag, -1).markup = match.marker
      state.posMax = end
    }
    state.pos = match.to
    return true
  }

  function scripts(state: StateInline, silent: boolean): boolean {
    const {src: text, pos, posMax} = state
    if (silent || !firstCharacters.has(text.charCodeAt(pos))) return false
    const end = runsOf(state).scriptEnd(pos, posMax)
    if (!end) return false
    const marker = text[pos] as "^" | "~"
    const {type, tag} = formattingMarkers[marker]
    state.push(`${type}_open`, tag, 1).markup = marker
    // In "x^2^" the mark is at 1 and the end at 4, which leaves "2".
    state.push("text", "", 0).content = text.slice(pos + 1, end - 1).replace(escapedSign, "$1")
    state.push(`${type}_close`, tag, -1).markup = marker
    state.pos = end
    return true
  }

  inline.ruler.before("escape", "qz_html_formatting", formatting)
  // Scripts come late, so they get a mark only after the formatting rule and emphasis have
  // declined it.
  inline.ruler.after("emphasis", "qz_scripts", scripts)
}
