import {isFrontMatterPending, isPendingRuleLine} from "../../syntax"
import {classifyPreviousBlock} from "./previous-block"
import {paragraphSpaceAfter, spaceBefore} from "./spacing"
import type {LineContext} from "./types"

/** A rendered rule, or the dashes that are still being typed and look like text until then. */
export function layoutRuleLine({state, facts, style, isRevealed}: LineContext) {
  const {topBlock, line} = facts
  if (topBlock.name !== "HorizontalRule" || isRevealed(topBlock.from, topBlock.to)) return
  if (line.number === 1 && isFrontMatterPending(state)) return
  if (isPendingRuleLine(state, line.from)) style.addClass("qz-paragraph-line", "qz-block-start")
  else style.addClass("qz-rule-line")
  style.declare({
    "padding-top": spaceBefore("rule", classifyPreviousBlock(state, topBlock, line.number).kind),
    "padding-bottom": paragraphSpaceAfter,
  })
}
