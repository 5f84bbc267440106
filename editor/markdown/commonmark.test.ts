/// <reference path="./commonmark-spec.d.ts" />
import {tests} from "commonmark-spec"
import {describe, expect, it} from "vitest"
import {MarkdownParser} from "./parser"
import {standardBlockRule} from "./rules/built-in"
import {normalizeSyntaxOptions} from "./syntax-options"
import type {Tokenizer} from "./tokens"

/**
 * One deviation from the standard, measured by undoing all the others. The numbers must stand in
 * the order of the specification's examples, since they are compared as a list. An example can
 * belong to several differences: 81 is listed for line breaks, for underlines and for heading ids,
 * as each of them changes its HTML without the others.
 */
interface Difference {
  /** Gives the tokenizer its standard behaviour back. */
  undo(md: Tokenizer): unknown
  /** The CommonMark examples that this difference alone changes. */
  examples: number[]
}

/** Where the dialect reads Markdown its own way, also with its extensions switched off. */
const differences: Record<string, Difference> = {
  "a line break in a paragraph stays a line break": {
    undo: md => md.set({breaks: false}),
    examples: [
      14, 25, 28, 37, 46, 49, 70, 81, 82, 87, 88, 93, 95, 104, 105, 106, 113, 138, 145, 148, 187, 213, 216,
      217, 220, 222, 223, 224, 228, 229, 230, 232, 233, 238, 243, 247, 250, 251, 253, 254, 285, 286, 287, 288,
      290, 291, 292, 293, 304, 312, 334, 367, 384, 394, 405, 423, 432, 490, 494, 505, 543, 552, 556, 587, 621,
      648, 649,
    ],
  },
  "bare addresses are links": {
    undo: md => md.set({linkify: false}),
    examples: [602, 608, 611, 612],
  },
  "lines of = or - are no headings' underlines": {
    undo: md => md.enable("lheading"),
    examples: [59, 80, 81, 82, 83, 84, 86, 89, 90, 91, 95, 96, 102, 103, 115, 141, 215, 300],
  },
  "indented text is no code": {
    undo: md => md.enable("code"),
    examples: [
      1, 2, 3, 5, 6, 7, 8, 18, 36, 48, 69, 85, 100, 107, 110, 111, 112, 114, 115, 116, 117, 118, 134, 183,
      184, 191, 211, 225, 231, 236, 252, 253, 254, 257, 264, 270, 271, 272, 273, 274, 278, 286, 287, 288, 289,
      290, 309, 313,
    ],
  },
  "links have their address beside their text": {
    undo: md => md.disable(["qz_explicit_link_target", "qz_explicit_image_target"]),
    examples: [
      23, 33, 192, 193, 194, 195, 196, 198, 200, 202, 203, 204, 205, 206, 214, 215, 216, 217, 218, 485, 486,
      487, 523, 527, 528, 529, 530, 531, 532, 533, 534, 535, 539, 540, 541, 542, 543, 544, 545, 549, 550, 552,
      553, 554, 555, 556, 557, 558, 559, 560, 561, 562, 564, 565, 566, 567, 569, 570, 571, 573, 576, 577, 582,
      583, 584, 585, 586, 587, 588, 589, 591, 593,
    ],
  },
  "lines of bare hash marks are text": {
    // Replacing a rule with at() also replaces its list of alternatives, by an empty one if none
    // is given. Without alt, a heading directly below a line of text would be read as part of that
    // paragraph.
    undo: md =>
      md.block.ruler.at("heading", standardBlockRule("heading"), {
        alt: ["paragraph", "reference", "blockquote"],
      }),
    examples: [79],
  },
  "headings have ids": {
    // Without a rule of its own the token falls back to the renderer's generic output of a tag.
    undo: md => Reflect.deleteProperty(md.renderer.rules, "heading_open"),
    examples: [
      10, 59, 62, 66, 67, 68, 71, 72, 73, 74, 75, 76, 77, 78, 79, 80, 81, 82, 83, 84, 86, 89, 90, 91, 95, 96,
      102, 103, 115, 141, 214, 215, 227, 228, 229, 230, 232, 300, 646, 647,
    ],
  },
  "three dashes may begin front matter": {
    undo: md => md.disable("qz_front_matter"),
    examples: [96, 98],
  },
  "double brackets are wiki links": {
    undo: md => md.disable("qz_wiki"),
    examples: [559],
  },
  "marks may be glued to the next word": {
    undo: md => md.disable("qz_html_formatting"),
    examples: [354, 368, 369, 372, 374, 375, 392, 398, 400, 401],
  },
}

/**
 * Numbers of the examples whose HTML still differs once the given differences are undone. Each
 * call builds its own parser, because undoing changes the tokenizer in place and would leak into
 * the next case.
 */
function failures(undone: Difference[]): number[] {
  const {md} = new MarkdownParser(normalizeSyntaxOptions({extended: {enabled: false}}))
  // The specification writes void elements with a closing slash.
  md.set({xhtmlOut: true})
  for (const {undo} of undone) undo(md)
  // An empty quote may or may not hold a line feed. Both sides pass through here, so it does not
  // matter which of them has it.
  const sameBlanks = (html: string) =>
    html.replace("<blockquote>\n</blockquote>", "<blockquote></blockquote>")
  return tests
    .filter(({markdown, html}) => {
      // The specification shows tabs as arrows, in the source as well as in the HTML.
      const [source, expected] = [markdown, html].map(text => text.replaceAll("→", "\t")) as [string, string]
      return sameBlanks(md.render(source)) !== sameBlanks(expected)
    })
    .map(({number}) => number)
}

describe("the examples of the CommonMark specification", () => {
  const all = Object.values(differences)
  it("hold but for the differences below", () => expect(failures(all)).toEqual([]))
  // Only this difference stays in force. The list must match exactly, so an example that newly
  // passes fails the test just like one that newly breaks.
  it.each(Object.entries(differences))("%s", (_name, difference) =>
    expect(failures(all.filter(other => other !== difference))).toEqual(difference.examples),
  )
})
