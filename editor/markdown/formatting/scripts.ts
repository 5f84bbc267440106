import {scanBudget} from "../scan-budget"
import type {FormattingMarker} from "./delimiters"
import {isFootnoteSign, literalEnd} from "./literals"
import {endsLinkText, linkEnd, type ScanLimits, scanFormattingDelimiter} from "./scan"

const otherMarkers: readonly FormattingMarker[] = ["**", "__", "*", "==", "~~"]

/**
 * The end of the raised or lowered text that begins with a "^" or "~" at an offset: "x^2^", "H~2~O". It holds nothing but
 * text without blanks. So two powers don't tear the formula, the code or the bold word between them.
 */
export function scriptEnd(
  text: string,
  offset: number,
  {end = text.length, budget = scanBudget(text.length), math = false}: ScanLimits = {},
): number | undefined {
  const sign = text[offset]
  if ((sign !== "^" && sign !== "~") || isFootnoteSign(text, offset)) return
  const isAlone = (at: number) => text[at - 1] !== sign && text[at + 1] !== sign
  if (!isAlone(offset)) return
  for (let at = offset + 1; at < end && budget.characters > 0; budget.characters--) {
    const character = text[at]!
    if (character === sign && isAlone(at)) return at + 1
    if (/\s/.test(character) || endsLinkText(text, at, end)) return
    const after = literalEnd(text, at, end, math) ?? at + 1
    // Backticks that nothing closes are text.
    const isLiteral = character !== "\\" && after > at + 1 && /[^`]/.test(text.slice(at, after))
    const limits = {end, budget, math}
    if (isLiteral || scanFormattingDelimiter(text, at, otherMarkers, limits)) return
    if (character === "[" && linkEnd(text, at, end, limits) > 0) return
    at = after
  }
}
