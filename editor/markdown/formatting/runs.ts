import {scanBudget} from "../scan-budget"
import type {FormattingMarker} from "./delimiters"
import {type FormattingMatch, scanFormattingDelimiter} from "./scan"
import {scriptEnd} from "./scripts"

/**
 * Finds the runs of one text that the program formats by itself, asked from left to right. The standard rules know
 * nothing of the language around a run and of HTML and links in it; all other runs are left to them.
 */
export class FormattingRuns {
  readonly #budget
  /** Where runs end that are left to the standard rules: these marks begin no others. */
  readonly #closingMarks = new Set<number>()

  /**
   * @param inlineHtml whether HTML tags act as such
   * @param math whether there are formulas
   */
  constructor(
    private readonly text: string,
    private readonly markers: readonly FormattingMarker[],
    private readonly inlineHtml: boolean,
    private readonly math: boolean,
  ) {
    this.#budget = scanBudget(text.length)
  }

  /** The run to format that begins exactly at the offset. */
  at(offset: number, end = this.text.length): FormattingMatch | undefined {
    if (this.#closingMarks.has(offset)) return
    const limits = {end, budget: this.#budget, math: this.math}
    const match = scanFormattingDelimiter(this.text, offset, this.markers, limits)
    if (!match) return
    const {html, link, adjacent, cjk, marker, innerTo} = match
    if ((html && this.inlineHtml) || link || adjacent || cjk || marker === "==") return match
    this.#closingMarks.add(innerTo)
  }

  /** The end of the raised or lowered text that begins exactly at the offset. */
  scriptEnd(offset: number, end = this.text.length): number | undefined {
    const marker = this.text[offset] as FormattingMarker
    if (!this.markers.includes(marker)) return
    return scriptEnd(this.text, offset, {end, budget: this.#budget, math: this.math})
  }
}
