import {tags} from "@lezer/highlight"
import type {InlineContext, MarkdownConfig} from "@lezer/markdown"
import {type FormattingMarker, formattingMarkers} from "./delimiters"
import {FormattingRuns} from "./runs"

const maxDepth = 20

/**
 * Makes the editor's syntax tree agree with the renderer on the runs that it formats by itself.
 * @param inlineHtml whether HTML tags act as such
 */
export function htmlFormattingSyntax(
  markers: readonly FormattingMarker[],
  inlineHtml = true,
): MarkdownConfig {
  const firstCharacters = new Set(markers.map(marker => marker.charCodeAt(0)))
  const contexts = new WeakMap<InlineContext, FormattingRuns>()
  let depth = 0

  function parse(context: InlineContext, next: number, position: number): number {
    if (!firstCharacters.has(next) || depth >= maxDepth) return -1
    const {text, offset} = context
    let runs = contexts.get(context)
    if (!runs) contexts.set(context, (runs = new FormattingRuns(text, markers, inlineHtml)))
    const match = runs.at(position - offset)
    if (!match) return -1

    const {node, mark} = formattingMarkers[match.marker]
    const [from, innerFrom, innerTo, to] = [match.from, match.innerFrom, match.innerTo, match.to].map(
      index => index + offset,
    ) as [number, number, number, number]
    depth++
    try {
      const inner = context.parser.parseInline(text.slice(match.innerFrom, match.innerTo), innerFrom)
      const children = [context.elt(mark, from, innerFrom), ...inner, context.elt(mark, innerTo, to)]
      return context.addElement(context.elt(node, from, to, children))
    } finally {
      depth--
    }
  }

  return {
    defineNodes: markers.includes("==")
      ? [{name: "Highlight"}, {name: "HighlightMark", style: tags.processingInstruction}]
      : [],
    parseInline: [{name: "QzHtmlFormatting", before: "Emphasis", parse}],
  }
}
