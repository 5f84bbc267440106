// Reading the marker of a list item from text alone.
import {containerPrefixLength, quotePrefix} from "./lines"

export interface MarkerGroup {
  marker: string
  blanks: string
  /** The task box with the blanks after it; "" for an item that is no task. */
  box: string
  length: number
}

/** Reads a list marker at the start of a text, the blanks after it and a task box. */
export function readMarkerGroup(text: string): MarkerGroup | undefined {
  const match = /^([-+*]|\d+[.)])([ \t]+)(\[[ xX]\](?:[ \t]+|$))?/.exec(text)
  if (!match) return
  const [{length}, marker, blanks, box = ""] = match as unknown as [string, string, string, string?]
  return {marker, blanks, box, length}
}

export interface ItemLine extends MarkerGroup {
  /** Quote markers and indentation before the marker. */
  lead: string
  /** Offset of the item's text in the line. */
  contentStart: number
}

/** Reads a line that begins a list item; the innermost where it begins several. */
export function readItemLine(text: string): ItemLine | undefined {
  const quote = quotePrefix(text).length
  let lead = text.slice(0, quote + /^[ \t]*/.exec(text.slice(quote))![0].length)
  let group = readMarkerGroup(text.slice(lead.length))
  for (let inner = group; inner && !inner.box; ) {
    const outer = lead + " ".repeat(inner.length)
    inner = readMarkerGroup(text.slice(outer.length))
    if (inner) [lead, group] = [outer, inner]
  }
  return group && {...group, lead, contentStart: lead.length + group.length}
}

/** The text that begins a new item after one: the next number, and an open box after a task. */
export function nextListMarker({lead, marker, blanks, box}: ItemLine): string {
  const number = Number.parseInt(marker, 10)
  const next = Number.isNaN(number) ? marker : `${number + 1}${marker.at(-1)}`
  return lead + next + blanks + (box && "[ ] ")
}

/** A line's markers as the lines below it repeat them: quote markers stay, list markers become blanks. */
export const continuedPrefix = (prefix: string) =>
  prefix.replace(/(?:[-+*]|\d+[.)])[ \t]+(?:\[[ xX]\][ \t]+)?/g, marker => " ".repeat(marker.length))

/** What further lines of a quote begin with; the quote may stand in a list item that begins on the same line. */
export function quoteAround(text: string) {
  const markers = continuedPrefix(text.slice(0, containerPrefixLength(text)))
  return /^.*>[ \t]?/.exec(markers)?.[0] ?? ""
}
