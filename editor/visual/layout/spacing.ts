// The distances of the visual mode as CSS values. Themes steer them through the variables named here.
import {isHeadingName} from "../../syntax"

/** `var(name, fallback)` */
export const css = (name: string, fallback: string) => `var(${name},${fallback})`

/** Font size of headings relative to the text, by level; 0 stands for no heading. */
export const headingSpaceScale = [0, 2, 1.5, 1.25, 1.125, 1, 1] as const

export const paragraphSpaceAfter = css("--qz-paragraph-space-after", "0px")
export const quoteInline = css("--qz-layout-quote-inline", "16px")
export const quoteBlock = css("--qz-layout-quote-block", "0px")

/** Each further level of a nested quote stands this much further in, its rule being 3 px wide. */
export const nestedQuoteStep = 19
export const quoteRuleWidth = 3

/** Space above a block that follows a block of the given kind, `em` being what holds unless a theme says more. */
export const paragraphSpaceBefore = (previous: string | undefined, em: number) =>
  previous && isHeadingName(previous)
    ? css("--qz-paragraph-after-heading-space", "0px")
    : css("--qz-paragraph-space-before", `${em}em`)

/** How far the text of a quote stands in, from the outermost rule. */
export const quoteIndent = (depth: number) => `${quoteInline} + ${(depth - 1) * nestedQuoteStep}px`

export const listIndentValue = (depth: number, quoteDepth: number) =>
  `calc(${css("--qz-layout-list-indent", "32px")} + ${depth - 1} * ${css("--qz-layout-list-nested-indent", "32px")} + ${quoteDepth > 0 ? quoteIndent(quoteDepth) : "0px"})`

/** The indent of a list, or none where there is no list. */
export const listIndentOrNone = (depth: number) => (depth > 0 ? listIndentValue(depth, 0) : "0px")

/** Space above, in em, by the kind of block that stands above. */
interface SpaceByKind {
  none: number
  Paragraph: number
  LinkReference: number
  HorizontalRule: number
  HTMLBlock: number
  other: number
}

const row = (
  none: number,
  Paragraph: number,
  LinkReference: number,
  HorizontalRule: number,
  HTMLBlock: number,
  other: number,
): SpaceByKind => ({none, Paragraph, LinkReference, HorizontalRule, HTMLBlock, other})

/** By the place where the space is used. */
const spaces = {
  blockStart: row(0, 0.75, 0.75, 0.75, 0, 1),
  rule: row(0, 0.75, 0.75, 0.75, 1, 1),
  quoteGap: row(0, 0.75, 0.75, 0, 0, 1),
  firstItem: row(0, 0.75, 1, 1, 0, 1),
  emptyParagraph: row(0, 0.75, 1, 1, 1, 1),
  tail: row(1, 0.75, 1, 1, 1, 1),
} as const

export function spaceEm(place: keyof typeof spaces, previous: string | undefined): number {
  const byKind = spaces[place]
  if (!previous) return byKind.none
  return previous in byKind ? byKind[previous as keyof SpaceByKind] : byKind.other
}

/** Space above whatever stands at a place, below a block of the given kind. */
export const spaceBefore = (place: keyof typeof spaces, previous: string | undefined) =>
  paragraphSpaceBefore(previous, spaceEm(place, previous))
