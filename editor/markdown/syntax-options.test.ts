/*
 * Feeds incomplete and malformed records through the normalising function, then asks the query
 * functions about the result. Switches are set per item and per group, and the expected lists hold
 * what remains available.
 */
import {expect, it} from "vitest"
import {
  isCommandEnabled,
  isInlineHtmlTagAllowed,
  isSpecialLanguageEnabled,
  normalizeSyntaxOptions,
  syntaxFeatures,
} from "./syntax-options"

it("takes everything for on that a stored record doesn't switch off", () => {
  const stored = {
    extended: {enabled: "no", items: {math: 0, toc: false, unknown: false}},
    html: {enabled: false},
    unknown: {},
  }
  const options = normalizeSyntaxOptions(stored)
  expect(Object.keys(options)).toEqual(Object.keys(syntaxFeatures))
  // Only a real boolean counts as a switch: "no" and 0 are ignored and leave their switches on,
  // while false turns toc off.
  expect(options.extended.enabled).toBe(true)
  expect(options.extended.items).toMatchObject({math: true, toc: false, tables: true})
  expect(options.extended.items).not.toHaveProperty("unknown")
  expect(options.html).toMatchObject({enabled: false, items: {font: true}})
  expect(normalizeSyntaxOptions(null)).toEqual(normalizeSyntaxOptions())
})

it("tells which tags, commands and languages are available", () => {
  // One object serves all three groups, as each picks out the names it knows: span for html, math
  // for extended, plantuml and katex for special.
  const items = {span: false, plantuml: false, katex: false, math: false}
  const options = normalizeSyntaxOptions({html: {items}, special: {items}, extended: {items}})
  const tags = ["SPAN", "b", "u", "div", "constructor"]
  // "b" goes off together with "SPAN" because both belong to the span item. No item names "div" or
  // "constructor", so they follow the group.
  expect(tags.filter(tag => isInlineHtmlTagAllowed(options, tag))).toEqual(["u", "div", "constructor"])
  expect(isInlineHtmlTagAllowed(normalizeSyntaxOptions({html: {enabled: false}}), "div")).toBe(false)
  const commands = ["plantuml-sequence", "drawing-plantuml", "drawing-mermaid", "inline.math", "inline.bold"]
  expect(commands.filter(command => isCommandEnabled(options, command))).toEqual([
    "drawing-mermaid",
    "inline.bold",
  ])
  const languages = ["sql", "latex", "katex", "math", "abc"]
  // The three names for TeX share the katex switch.
  expect(languages.filter(language => isSpecialLanguageEnabled(options, language))).toEqual(["sql", "abc"])
})
