import type {StateInline} from "markdown-it"

/**
 * Keeps bracketed text without a destination of its own as it is written. So "[label]" and "[text][label]" never
 * turn into links because of a definition far away.
 */
export const explicitTarget = (opening: "[" | "![") => (state: StateInline, silent: boolean) => {
  const {src: text, pos, posMax: end} = state
  if (silent || !text.startsWith(opening, pos)) return false
  const labelStart = pos + opening.length - 1
  const labelEnd = state.md.helpers.parseLinkLabel(state, labelStart, true)
  if (labelEnd < 0) return false
  if (labelEnd + 1 < end && text[labelEnd + 1] === "(") {
    let target = labelEnd + 2
    while (target < end && /\s/.test(text[target]!)) target++
    const destination = state.md.helpers.parseLinkDestination(text, target, end)
    if (destination.ok && destination.str.trim()) return false
  }
  state.pending += text.slice(pos, labelEnd + 1)
  state.pos = labelEnd + 1
  return true
}
