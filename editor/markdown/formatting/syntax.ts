/*
 * Builds a Lezer Markdown extension that turns runs of marked text into tree nodes. Two inline
 * parsers stand around the standard emphasis parser: the one before it takes the runs that
 * FormattingRuns claims, the one after it takes raised and lowered text. Both return -1 to leave a
 * place to other parsers, and both ask the same FormattingRuns of a context, so they share its
 * scan budget.
 */
import {tags} from "@lezer/highlight"
import type {InlineContext, MarkdownConfig} from "@lezer/markdown"
import {type FormattingMarker, formattingMarkers} from "./delimiters"
import {FormattingRuns} from "./runs"

const maxDepth = 20

const newNodes = {
  "==": {name: "Highlight"},
  "~": {name: "Subscript", style: tags.special(tags.content)},
  "^": {name: "Superscript", style: tags.special(tags.content)},
}

/**
 * Makes the editor's syntax tree agree with the renderer on the runs that it formats by itself.
 * @param inlineHtml whether HTML tags act as such
 * @param math whether there are formulas
 */
export function htmlFormattingSyntax(
  markers: readonly FormattingMarker[],
  inlineHtml = true,
  math = true,
): MarkdownConfig {
  const firstCharacters = new Set(markers.map(marker => marker.charCodeAt(0)))
  // One FormattingRuns per context, since it remembers closing marks and spent budget between
  // calls; a new one at each position would forget both.
  const contexts = new WeakMap<InlineContext, FormattingRuns>()
  let depth = 0

  const runsOf = (context: InlineContext) => {
    let runs = contexts.get(context)
    if (!runs) contexts.set(context, (runs = new FormattingRuns(context.text, markers, inlineHtml, math)))
    return runs
  }

  function parseRun(context: InlineContext, next: number, position: number): number {
    if (!firstCharacters.has(next) || depth >= maxDepth) return -1
    const {text, offset} = context
    // Scans count from the start of the context's text, tree positions from the start of the
    // document: with offset 100, position 105 is scanned at 5.
    const match = runsOf(context).at(position - offset)
    if (!match) return -1

    const {node, mark} = formattingMarkers[match.marker]
    const [from, innerFrom, innerTo, to] = [match.from, match.innerFrom, match.innerTo, match.to].map(
      index => index + offset,
    ) as [number, number, number, number]
    depth++
    try {
      // The inner text gets a context of its own that starts at innerFrom, so its elements need no
      // shifting. Nested runs come back through parseRun, which is why depth is counted outside
      // it.
      const inner = context.parser.parseInline(text.slice(match.innerFrom, match.innerTo), innerFrom)
      const children = [context.elt(mark, from, innerFrom), ...inner, context.elt(mark, innerTo, to)]
      return context.addElement(context.elt(node, from, to, children))
    } finally {
      depth--
    }
  }

  function parseScript(context: InlineContext, next: number, from: number): number {
    const {text, offset} = context
    const end = firstCharacters.has(next) && runsOf(context).scriptEnd(from - offset)
    if (!end) return -1
    const to = offset + end
    const {node, mark} = formattingMarkers[text[from - offset] as FormattingMarker]
    // scriptEnd accepts no code, formulas or other runs inside, so escapes are the only children
    // to add between the marks.
    const escapes = [...text.slice(from - offset, end).matchAll(/\\./g)].map(({index}) =>
      context.elt("Escape", from + index, from + index + 2),
    )
    const children = [context.elt(mark, from, from + 1), ...escapes, context.elt(mark, to - 1, to)]
    return context.addElement(context.elt(node, from, to, children))
  }

  return {
    defineNodes: markers.flatMap(marker => {
      // Marks without an entry in newNodes add no definitions; their node names have to come from
      // the rest of the parser's configuration.
      const node = newNodes[marker as keyof typeof newNodes]
      return node ? [node, {name: formattingMarkers[marker].mark, style: tags.processingInstruction}] : []
    }),
    parseInline: [
      {name: "QzHtmlFormatting", before: "Emphasis", parse: parseRun},
      {name: "QzScripts", after: "Emphasis", parse: parseScript},
    ],
  }
}
