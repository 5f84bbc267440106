/*
 * Holds the single-pass htmlElementEnds to the answers of findHtmlElementEnd, which scans anew
 * from each start.
 */
import {expect, it} from "vitest"
import {findHtmlElementEnd, htmlElementEnds} from "./html-tags"

it.each([
  "a <b>b <i>c</i></b> <br> d",
  "<b>a</i> b</b> <u>c</u>",
  "<b>a <i>b</i>",
  "a</b> <b>b</b>",
  "<b title='>'>a `</b>` b</b> \\<i>c",
])("finds the ends of all elements at once: %s", text => {
  const ends = htmlElementEnds(text)
  const starts = [...text.matchAll(/(?<!\\)<[a-z]/g)].map(({index}) => index)
  // Elements without an end are missing from the map, where the other function answers -1.
  expect(starts.map(start => ends.get(start) ?? -1)).toEqual(
    starts.map(start => findHtmlElementEnd(text, start)),
  )
})
