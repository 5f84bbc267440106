import {readHtmlTag} from "../html-tags"
import {type ScanBudget, scanBudget} from "../scan-budget"
import type {FormattingMarker} from "./delimiters"
import {isFootnoteSign, literalEnd} from "./literals"

/** A run of text between two equal marks. */
export interface FormattingMatch {
  marker: FormattingMarker
  from: number
  innerFrom: number
  innerTo: number
  to: number
  /** There is an HTML tag between the marks. */
  html: boolean
  /** There is a link with its destination between the marks. */
  link: boolean
  /** The closing mark is glued to a letter or number: "**bold:**text". */
  adjacent: boolean
  /** Bold that begins or ends in punctuation beside Chinese, Japanese or Korean text: 这是**“引号”**文本. */
  cjk: boolean
}

export interface ScanLimits {
  /** Where the text ends for this scan. */
  end?: number
  /** Shared by the scans of one text. */
  budget?: ScanBudget
  /** Whether "$x$" is a formula, in which no sign marks anything. */
  math?: boolean
}

/** Inline elements nested deeper than this are not what anyone writes. */
const maxOpenElements = 100

const isSpace = (character: string) => /\s/.test(character)
const isPunctuation = (character: string) => /[\p{P}\p{S}]/u.test(character)
/** Marks too: many scripts write vowels with them. */
const isWordCharacter = (character: string) => /[\p{L}\p{M}\p{N}]/u.test(character)
const isCjk = (character: string) =>
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u.test(character)

/** The offset after the ")" that ends a link destination, given the offset of its "(", or -1. */
function linkDestinationEnd(text: string, offset: number, end = text.length): number {
  let depth = 1
  let quote = ""
  for (let at = offset + 1; at < end; at++) {
    const character = text[at]!
    if (character === "\\") at++
    else if (quote) {
      if (character === quote) quote = ""
    } else if (character === '"' || character === "'") {
      if (isSpace(text[at - 1]!)) quote = character
    } else if (character === "(") depth++
    else if (character === ")" && --depth === 0) return at + 1
  }
  return -1
}

/** Whether a link's text ends at an offset, within which its marks close. */
export const endsLinkText = (text: string, offset: number, end: number) =>
  text[offset] === "]" && text[offset + 1] === "(" && linkDestinationEnd(text, offset + 1, end) >= 0

/** The offset after the link whose "[" stands at the offset, with its destination, or -1. */
export function linkEnd(
  text: string,
  offset: number,
  end: number,
  {budget, math}: Required<Omit<ScanLimits, "end">>,
): number {
  let depth = 0
  let at = offset
  while (at < end) {
    const character = text[at]
    if (character === "[") depth++
    if (character === "[" || character === "]") at++
    else at = literalEnd(text, at, end, math) ?? at + 1
    if (character === "]" && --depth === 0) break
  }
  const after = depth === 0 && text[at] === "(" ? linkDestinationEnd(text, at, end) : -1
  budget.characters -= (text[at] === "(" && after < 0 ? end : at) - offset
  return after
}

type Body = Pick<FormattingMatch, "innerTo" | "html" | "link">

/** Looks for the closing mark of a run. One inside a tag, a link, code or a formula closes nothing. */
function scanBody(
  text: string,
  from: number,
  marker: string,
  {end, budget, math}: Required<ScanLimits>,
): Body | undefined {
  const markCharacter = marker[0]
  // "x^2 and y^2" holds no superscript.
  const isScript = marker === "^" || marker === "~"
  const openElements: string[] = []
  let html = false
  let link = false
  /** Whether three marks have begun text that is bold and italic. */
  let isInBoth = false
  let at = from
  while (at < end && budget.characters > 0) {
    const character = text[at]
    if (character === markCharacter) {
      let row = 1
      while (text[at + row] === markCharacter) row++
      const closes = !isSpace(text[at - 1]!)
      if (row === marker.length && !openElements.length)
        return closes && at + row <= end ? {innerTo: at, html, link} : undefined
      // "**bold and *italic***": the standard rules know which of its marks end there.
      if (row === 3 && !isScript && closes && !isInBoth) return
      if (row === 3) isInBoth = !isInBoth
      at += row
    } else if (character === "<") {
      const tag = readHtmlTag(text, at, budget)
      at = tag?.end ?? at + 1
      if (!tag) continue
      html = true
      if (tag.closing) {
        if (openElements.pop() !== tag.name) return
      } else if (!tag.selfClosing && openElements.push(tag.name) > maxOpenElements) return
    } else if ((isScript && isSpace(character!)) || endsLinkText(text, at, end)) return
    else {
      const literal = literalEnd(text, at, end, math)
      const after = !literal && character === "[" ? linkEnd(text, at, end, {budget, math}) : -1
      if (after >= 0) link = true
      at = literal ?? (after < 0 ? at + 1 : after)
    }
  }
}

/** The character that ends before the offset; a blank where the text begins. */
const characterBefore = (text: string, offset: number) => {
  const low = text[offset - 1] ?? " "
  return /[\udc00-\udfff]/.test(low) ? text.slice(offset - 2, offset) : low
}

/** The character at the offset; a blank where the text ends. */
const characterAt = (text: string, offset: number, end: number) =>
  offset < end ? String.fromCodePoint(text.codePointAt(offset)!) : " "

const wordEnds: Record<string, RegExp> = {
  _: /[^\s_]_(?![\p{L}\p{N}_])/gu,
  __: /[^\s_]__(?![\p{L}\p{N}_])/gu,
}

/** Whether underscores further on end at a word's end: "_see my_file here_" is one run, not "see my". */
function closesLater(text: string, marker: string, from: number, end: number, budget: ScanBudget): boolean {
  const pattern = wordEnds[marker]
  if (!pattern) return false
  pattern.lastIndex = from
  const found = pattern.exec(text)?.index ?? text.length
  budget.characters -= found - from
  return found + marker.length < end
}

/** Whether a character is neither letter, number nor beyond ASCII. */
function isPlain(code: number): boolean {
  const lower = code | 32
  return !(code > 127 || (code >= 48 && code <= 57) || (lower >= 97 && lower <= 122))
}

const standingFree = {adjacent: false, cjk: false}

/** How the marks touch the text around and between them. */
function touching(
  text: string,
  marker: string,
  innerFrom: number,
  innerTo: number,
  end: number,
  budget: ScanBudget,
) {
  const from = innerFrom - marker.length
  const to = innerTo + marker.length
  if ((from === 0 || isPlain(text.charCodeAt(from - 1))) && (to >= end || isPlain(text.charCodeAt(to))))
    return standingFree

  const before = characterBefore(text, from)
  const after = characterAt(text, to, end)
  const first = characterAt(text, innerFrom, innerTo)
  const last = characterBefore(text, innerTo)

  const frees = (outside: string) => isSpace(outside) || isPunctuation(outside)
  const opens = !isSpace(first) && (!isPunctuation(first) || frees(before))
  const closes = !isSpace(last) && (!isPunctuation(last) || frees(after))
  const underscore = marker[0] === "_"
  const cjkOpen = isPunctuation(first) && isCjk(before)
  const cjkClose = isPunctuation(last) && isCjk(after)
  return {
    adjacent:
      opens &&
      !(underscore && isWordCharacter(before)) &&
      !isSpace(last) &&
      isWordCharacter(after) &&
      (underscore || isPunctuation(last)) &&
      !closesLater(text, marker, to, end, budget),
    cjk: marker === "**" && (cjkOpen || cjkClose) && (opens || cjkOpen) && (closes || cjkClose),
  }
}

function markerAt(text: string, offset: number, markers: readonly FormattingMarker[]) {
  for (const marker of markers) if (text.startsWith(marker, offset)) return marker
}

/**
 * The run that begins with one of the marks exactly at the offset. Marks in longer rows of their character are none;
 * neither are marks with a blank on the inner side.
 */
export function scanFormattingDelimiter(
  text: string,
  offset: number,
  markers: readonly FormattingMarker[],
  {end = text.length, budget = scanBudget(text.length), math = false}: ScanLimits = {},
): FormattingMatch | undefined {
  const marker = markerAt(text, offset, markers)
  if (!marker || text[offset - 1] === marker[0] || text[offset + marker.length] === marker[0]) return
  if (isFootnoteSign(text, offset)) return
  // "snake_case" holds no mark.
  if (marker[0] === "_" && isWordCharacter(characterBefore(text, offset))) return
  const innerFrom = offset + marker.length
  if (innerFrom >= end || isSpace(text[innerFrom]!) || budget.characters <= 0) return
  const body = scanBody(text, innerFrom, marker, {end, budget, math})
  budget.characters -= (body?.innerTo ?? end) - offset
  if (!body) return
  const {innerTo, html, link} = body
  const {adjacent, cjk} = touching(text, marker, innerFrom, innerTo, end, budget)
  return {marker, from: offset, innerFrom, innerTo, to: innerTo + marker.length, html, link, adjacent, cjk}
}
