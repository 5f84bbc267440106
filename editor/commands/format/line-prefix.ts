import {
  type ChangeSpec,
  EditorSelection,
  type EditorState,
  type Line,
  type StateCommand,
} from "@codemirror/state"
import {
  breakWidth,
  closestBlockquote,
  containerPrefixLength,
  continuedPrefix,
  isBlankQuoteLine,
  isListItem,
  isLocked,
  isTextBlock,
  nodeAt,
  quoteDepthOf,
  quotePrefix,
  rawLineStart,
  type TextRange,
  textBlockAt,
} from "../../syntax"
import {listItemAt} from "../lists/items"
import {ListChanges} from "../lists/numbering"
import {
  filledLines,
  gapsAroundHeading,
  isFootnoteLine,
  isRawLine,
  linesOf,
  marksAcross,
  nodesAround,
  rawBlockOf,
  textStart,
} from "./lines"

/** Where a line has, or would get, the marker of a quote or list. */
interface MarkerPlace {
  from: number
  to: number
  /** The line has just this kind of marker. */
  isSet: boolean
}

const taskMarker = /(?:[-+*]|\d+[.)])[ \t]+\[[ xX]\][ \t]+$/

function quotePlace(prefix: string, lineStart: number): MarkerPlace {
  const index = prefix.lastIndexOf(">")
  if (index < 0) {
    // A task holds text only: the quote goes around it.
    const from = lineStart + (taskMarker.exec(prefix)?.index ?? prefix.length)
    return {from, to: from, isSet: false}
  }
  const from = lineStart + index
  return {from, to: from + (prefix[index + 1] === " " ? 2 : 1), isSet: true}
}

const lastListMarker = /(?:[-+*]|\d+[.)])[ \t]+(?:\[[ xX]\](?:[ \t]+|$))?(?=[ \t]*$)/

function listKind(marker: string) {
  if (marker.includes("[")) return "task"
  return /^\d/.test(marker) ? "ordered" : "bullet"
}

function listPlace(text: string, prefix: string, lineStart: number, wanted: string): MarkerPlace {
  const marker = lastListMarker.exec(prefix)
  const from = lineStart + (marker?.index ?? prefix.length)
  const heading = wanted.includes("[") ? /^#{1,6}[ \t]+/.exec(text.slice(prefix.length)) : null
  return {
    from,
    to: from + (marker?.[0].length ?? 0) + (heading?.[0].length ?? 0),
    isSet: marker !== null && listKind(marker[0]) === listKind(wanted),
  }
}

interface LinePlace extends MarkerPlace {
  line: Line
}

/** The item that begins on a line. */
function itemOn(state: EditorState, {line, to}: LinePlace) {
  const item = listItemAt(state, to)
  return item && item.from >= line.from ? item : undefined
}

/** Counts the lines of each list by themselves. */
function numbersIn(state: EditorState) {
  const counts = new Map<string, number>()
  return (place: LinePlace): number => {
    const list = itemOn(state, place)?.parent
    const quote = closestBlockquote(nodeAt(state, place.to, 1))?.from
    const key = list ? `list ${list.from}` : `text in ${listItemAt(state, place.to)?.from} and ${quote}`
    const number = (counts.get(key) ?? 0) + 1
    counts.set(key, number)
    return number
  }
}

/** What a blank line lacks to stand as deep as the lines around it, of which it may have less. */
function missingIndent(places: readonly LinePlace[], {line, from}: LinePlace): string {
  if (!isBlankQuoteLine(line.text)) return ""
  const isFilled = (place: LinePlace) => !isBlankQuoteLine(place.line.text)
  const above = places.findLast(place => place.line.number < line.number && isFilled(place))
  const below = places.find(place => place.line.number > line.number && isFilled(place))
  if (!above || !below) return ""
  const [one, other] = [above, below].map(place =>
    continuedPrefix(place.line.text.slice(0, place.from - place.line.from)),
  )
  return (one!.length < other!.length ? one! : other!).slice(from - line.from)
}

/** What items hold besides their first line stands as deep as their new markers are wide; without one it moves out. */
function furtherLines(state: EditorState) {
  const byQuoteDepth = new Map<number, ListChanges>()
  return {
    follow(place: LinePlace, marker: string) {
      const {line, from, to} = place
      const item = itemOn(state, place)
      const old = /^(?:[-+*]|\d+[.)])[ \t]+/.exec(state.sliceDoc(from, to))?.[0].length
      const change = marker.replace(/\[.*/, "").length - (old ?? marker.length)
      // Deeper than needed does no harm.
      if (!item || (marker && change < 0)) return
      const depth = quoteDepthOf(line.text.slice(0, from - line.from))
      const changes = byQuoteDepth.get(depth) ?? new ListChanges(state, true, depth)
      byQuoteDepth.set(depth, changes)
      changes.shiftBelow(item, line.number, change)
    },
    changes: (): ChangeSpec[] => [...byQuoteDepth.values()].flatMap(({changes}) => changes),
  }
}

/**
 * The blank lines that keep what were items from becoming text of those above and below.
 * @param items the lines that begin them
 * @param lines all of their lines
 */
function gapsAround({doc}: EditorState, items: readonly Line[], lines: readonly Line[]): ChangeSpec[] {
  const isFilled = (number: number) =>
    number >= 1 && number <= doc.lines && !isBlankQuoteLine(doc.line(number).text)
  const gapAt = (from: number, {text}: Line) => ({from, insert: `${quotePrefix(text).trimEnd()}\n`})
  const last = lines.filter(({number}) => !lines.some(line => line.number === number + 1))
  return [
    ...items.filter(({number}) => isFilled(number - 1)).map(line => gapAt(line.from, line)),
    ...last.filter(({number}) => isFilled(number + 1)).map(line => gapAt(line.to + 1, line)),
  ]
}

/** A range with the whole of the code or table at its ends: a quote around half of one would tear it. */
function withWholeBlocks(state: EditorState, {from, to}: TextRange): TextRange {
  const lines = linesOf(state, from, to)
  const [first, last] = [rawBlockOf(state, lines[0]!), rawBlockOf(state, lines.at(-1)!)]
  return {from: Math.min(from, first?.from ?? from), to: Math.max(to, last?.to ?? to)}
}

/** What stands before a line's own text. Blanks and signs within code belong to the code. */
function prefixOf(state: EditorState, line: Line): string {
  const raw = rawBlockOf(state, line)
  const end = raw ? rawLineStart(state, raw, line) - line.from : containerPrefixLength(line.text)
  return line.text.slice(0, end)
}

/** Whether a line goes on with the text of the one above. */
const goesOnIn = (state: EditorState, line: Line) =>
  nodesAround(state, line).some(node => isTextBlock(node) && node.from < line.from)

/** What keeps text that went on below a line apart once only the line is in a quote, or only the text. */
function apartFrom(state: EditorState, last: Line, isQuoted: boolean): ChangeSpec[] {
  const {doc} = state
  const next = last.number < doc.lines ? doc.line(last.number + 1) : undefined
  if (!next || !goesOnIn(state, next)) return []
  const {ends, begins} = marksAcross(state, next)
  const start = textStart(next)
  const gap = isQuoted ? "" : `${next.text.slice(0, start - next.from).trimEnd()}\n`
  return [...ends, {from: next.from, insert: gap}, {from: start, insert: begins}]
}

/** Whether a line is a further one of an item's text that begins on another of some lines. */
const goesOnInItem = (state: EditorState, line: Line, lines: readonly Line[]) =>
  nodesAround(state, line).some(
    node =>
      isTextBlock(node) &&
      isListItem(node.parent) &&
      node.from < line.from &&
      node.from >= lines[0]!.from &&
      node.parent.from >= state.doc.lineAt(node.from).from,
  )

/**
 * Gives the selected lines the marker of a quote or list, or takes it away when all of them have it.
 * Without a selection, all lines of the paragraph.
 */
export const toggleLinePrefixCommand =
  (marker: "> " | "- " | "1. " | "- [ ] "): StateCommand =>
  target => {
    if (isLocked(target.state)) return false
    const {state} = target
    const {main} = state.selection
    const isQuote = marker === "> "
    const block = main.empty ? textBlockAt(state) : undefined
    const selected = (isQuote ? block?.node : undefined) ?? block ?? main
    const range = isQuote ? withWholeBlocks(state, selected) : selected
    const all = linesOf(state, range.from, range.to)
    // An empty line between paragraphs belongs into a quote, but is no item of a list; nor is a line of code.
    const filled = isQuote
      ? all
      : filledLines(all).filter(line => !isRawLine(state, line) && !isFootnoteLine(state, line))
    const lines = isQuote ? all : filled.filter(line => !goesOnInItem(state, line, filled))
    if (!lines.length) return true
    const places = lines.map(line => {
      const prefix = prefixOf(state, line)
      return {
        line,
        ...(isQuote ? quotePlace(prefix, line.from) : listPlace(line.text, prefix, line.from, marker)),
      }
    })
    const isOn =
      places.some(({isSet}) => isSet) && places.every(({isSet, line}) => isSet || !line.text.trim())
    const nextNumber = numbersIn(state)
    const further = furtherLines(state)
    const markers: ChangeSpec[] = places
      .filter(({isSet}) => isSet === isOn || marker === "1. ")
      .flatMap(place => {
        const {line, from, to} = place
        if (isQuote) {
          const isParted = line === lines[0] && goesOnIn(state, line)
          const {ends, begins} = isParted ? marksAcross(state, line) : {ends: [], begins: ""}
          // Right below the quote, the text would go on in it.
          const gap = isParted ? `${state.sliceDoc(line.from, from).trimEnd()}\n` : ""
          const insert = isOn ? "" : missingIndent(places, place) + marker
          return [...ends, {from: line.from, insert: isOn ? gap : ""}, {from, to, insert: insert + begins}]
        }
        if (isOn) {
          further.follow(place, "")
          return [{from, to}]
        }
        const insert = marker.replace("1", String(nextNumber(place)))
        const {ends, begins} = marksAcross(state, line)
        further.follow(place, insert)
        // A task can't be a heading: text right below would be part of it.
        const next = line.to + 1
        const isLast = !lines.some(({from}) => from === next)
        const gap = isLast && marker.includes("[") ? gapsAroundHeading(state, line).get(next) : undefined
        return [...ends, {from, to, insert: insert + begins}, ...(gap ? [{from: next, insert: gap}] : [])]
      })
    const gaps = isOn && !isQuote ? gapsAround(state, lines, filled) : []
    if (isQuote) gaps.push(...apartFrom(state, lines.at(-1)!, isOn))
    const changes = [...gaps, ...markers, ...further.changes()]
    // At the end of an item, or of the text above it, the backslash that broke the line would be text.
    const first = lines[0]!.number
    const ended = first > 1 ? [state.doc.line(first - 1), ...lines] : lines
    const goesOn = ({number}: Line) =>
      filled.some(line => line.number === number + 1 && !lines.includes(line))
    const isEnded = (line: Line) =>
      isQuote ? line.number === first - 1 || line === lines.at(-1) : !goesOn(line)
    const broken =
      isOn && !isQuote
        ? []
        : ended.filter(line => breakWidth(line.text) === 1 && !isRawLine(state, line) && isEnded(line))
    changes.push(...broken.map(({to}) => ({from: to - 1, to})))
    const changeSet = state.changes(changes)
    // Mapped by itself, a selection of nothing but markers would end before it begins.
    const from = changeSet.mapPos(main.from, 1)
    const mapped = EditorSelection.single(from, Math.max(from, changeSet.mapPos(main.to, -1)))
    target.dispatch(
      state.update({
        changes: changeSet,
        selection: main.empty ? state.selection.map(changeSet, 1) : mapped,
        scrollIntoView: true,
        userEvent: "input.format",
      }),
    )
    return true
  }
