/*
 * Indents lines in quotes, draws the quotes' rules and adds what alerts and code need on top. For
 * one line, layoutQuoteLine runs first and its padding serves as a default, since later
 * declarations of a property win. layoutAlertLine comes next, and layoutCodeContainer follows on
 * code lines, where it ends the layout.
 */
import {alertPadding} from "./quote-spacing"
import {
  listIndentOrNone,
  nestedQuoteStep,
  paragraphSpaceBefore,
  quoteBlock,
  quoteIndent,
  quoteInline,
  quoteRuleWidth,
} from "./spacing"
import type {LineContext} from "./types"

const ruleColor = "var(--qz-quote-border-color,var(--qz-blockquote-border-left,#d1d9e0))"
/**
 * A gradient between two equal colours is a flat fill, but as an image it can be given a position
 * and size for each rule.
 */
const ruleImage = `linear-gradient(${ruleColor},${ruleColor})`
const ruleGap = "max(0px,calc(var(--qz-nested-quote-gap,0px) - var(--qz-quote-rule-gap,0px)))"

/** The rules of the inner quotes, one by one, for lines where lists stand between the quotes. */
function nestedRules({facts: {quotes, listDepth}, quote: {containerIndent}}: LineContext) {
  // Quotes are listed from the inside out, so this drops the outermost and puts the rest in order
  // from the outside in.
  const nested = quotes.slice(0, -1).reverse()
  const rules = nested.map(({listsBelow, starts}, index) => {
    const top = starts ? ruleGap : "0px"
    // With a step of 20 and a rule width of 4, the first two rules would stand at 16px and 36px,
    // before the indent of the lists around each quote is added.
    const left = (index + 1) * nestedQuoteStep - quoteRuleWidth
    return {
      position: `calc(${listIndentOrNone(listDepth - listsBelow)} - ${containerIndent} + ${left}px) ${top}`,
      size: `${quoteRuleWidth}px calc(100% - ${top})`,
    }
  })
  // The three lists must keep the same order and length, as entries at the same place describe one
  // rule.
  return {
    "--qz-quote-rule-images": rules.map(() => ruleImage).join(),
    "--qz-quote-rule-positions": rules.map(rule => rule.position).join(),
    "--qz-quote-rule-sizes": rules.map(rule => rule.size).join(),
  }
}

/** Blanks before a quote marker take no room, but for the one that belongs to the marker before. */
function hideMarkerBlanks({facts: {line, prefixLength}, hide}: LineContext) {
  const prefix = line.text.slice(0, prefixLength)
  for (const {0: blanks, index} of prefix.matchAll(/[ \t]+(?=>)/g)) {
    // In the prefix " >  > " the leading blank is hidden whole, while of the two between the
    // markers the first stays. A single blank there leaves an empty range, which hide ignores.
    const kept = index > 0 ? 1 : 0
    hide(line.from + index + kept, line.from + index + blanks.length)
  }
}

export function layoutQuoteLine(context: LineContext) {
  const {style, quote, facts} = context
  if (!quote.depth) return
  style.addClass("qz-quote-line")
  style.set("data-quote-depth", quote.depth)
  style.set("data-quote-start", quote.starts)
  style.set("data-quote-end", quote.ends)
  style.declare({"--qz-quote-container-indent": quote.containerIndent})
  const {quotes, listDepth, run} = facts
  // Needed only when the quotes differ in how many lists lie between them and the line, because
  // the rules are then no longer evenly spaced.
  if (quotes.some(({listsBelow}) => listsBelow !== quotes[0]!.listsBelow)) style.declare(nestedRules(context))
  // A blank line outside any list must not take the list's indent, so it uses the depth outside
  // the quote.
  const listsAround = run && !run.inList ? quote.listsOutside : listDepth
  style.declare({
    "--qz-quote-depth": quote.depth,
    "--qz-quote-continuing-depth": quotes.filter(({starts}) => !starts).length,
    "--qz-quote-gap": quote.gap,
    "--qz-quote-gap-after": quote.gapAfter,
    "--qz-nested-quote-gap": quote.nestedGap,
    "padding-left": `calc(${listIndentOrNone(listsAround)} + ${quoteIndent(quote.depth)})`,
    "padding-right": quoteInline,
    "padding-top": quote.top(),
    "padding-bottom": quote.ends ? `calc(${quote.gapAfter} + ${quoteBlock})` : "0",
  })
  // Code lines keep the blanks in their prefix.
  if (!facts.inCode) hideMarkerBlanks(context)
}

export function layoutAlertLine({style, layout, facts}: LineContext) {
  const {alert, line} = facts
  if (!alert) return
  style.addClass("qz-alert-line")
  style.set("data-alert-type", alert.head.type.toLowerCase())
  style.declare({
    "padding-top": alert.starts ? alertPadding : "0em",
    "padding-bottom": alert.ends ? alertPadding : "0em",
    "border-left-width": "4px",
  })
  // Recorded once, under the start of the alert's first line.
  if (alert.starts) layout.alerts.set(line.from, alert.head)
}

/** Code in a list or quote stands as far in as the text around it. */
export function layoutCodeContainer({style, quote, facts}: LineContext) {
  const {listDepth} = facts
  if (!quote.depth && !listDepth) return
  style.addClass("qz-code-container-line")
  style.declare({
    "--qz-code-container-indent": quote.depth ? `calc(${quoteIndent(quote.depth)})` : "0px",
    "--qz-code-list-indent": listIndentOrNone(listDepth),
    "padding-left":
      "calc(var(--qz-code-container-indent) + var(--qz-code-list-indent) + var(--qz-code-gutter-padding,var(--qz-code-padding-inline,8px)))",
  })
  if (!quote.depth) return
  // The zero needs its unit because it may be added to a length in calc() below.
  const gap = quote.gapEm ? paragraphSpaceBefore(undefined, quote.gapEm) : "0px"
  style.declare({
    "--qz-quote-depth": quote.depth,
    "--qz-quote-gap": gap,
    "--qz-nested-quote-gap": quote.nestedGap,
    "padding-top": quote.starts ? `calc(${gap} + ${quoteBlock})` : gap,
  })
}
