import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {adjacentSibling, isBlankQuoteLine, isListItem, lastContentChild, quotePrefix} from "../../syntax"
import {isSplitByGap, listContentEnd, markerGroupOf} from "./items"

export interface ItemNumber {
  value: number
  digits: string
  /** "." or ")". */
  delimiter: string
}

/** The number of an ordered list's item. */
export function itemNumber(state: EditorState, item: SyntaxNode): ItemNumber | undefined {
  const match = /^(\d+)([.)])/.exec(state.sliceDoc(item.from, item.from + 16))
  return match ? {value: Number(match[1]), digits: match[1]!, delimiter: match[2]!} : undefined
}

/** The number that an item would get at the end of the list that ends a parent item; 1 starts a new list. */
export function nextNumberIn(state: EditorState, parent: SyntaxNode, delimiter: string): number {
  const list = lastContentChild(parent)
  const last = list?.name === "OrderedList" ? lastContentChild(list) : null
  const number = isListItem(last) ? itemNumber(state, last) : undefined
  return number?.delimiter === delimiter ? number.value + 1 : 1
}

interface TextChange {
  from: number
  to?: number
  insert?: string
}

/**
 * Gathers how list items move and get new numbers, as one set of changes: a line can be shifted both because
 * its item moves and because the item's number gains or loses a digit.
 */
export class ListChanges {
  private readonly numbers: TextChange[] = []
  private readonly shifts = new Map<number, number>()

  /**
   * @param quoteDepth number of quotes around the list: indentation counts from after their markers
   * @param isFixed tells the lines that must stay where they are
   */
  constructor(
    private readonly state: EditorState,
    private readonly visual: boolean,
    private readonly quoteDepth: number,
    private readonly isFixed: (lineStart: number) => boolean = () => false,
  ) {}

  /** Moves the text of a line to the right, or below 0 to the left as far as its indentation goes. */
  shiftLine(line: number, columns: number) {
    if (!this.isFixed(this.state.doc.line(line).from))
      this.shifts.set(line, (this.shifts.get(line) ?? 0) + columns)
  }

  /** Moves the indented lines of an item below a line. */
  shiftBelow(item: SyntaxNode, line: number, columns: number) {
    const last = this.state.doc.lineAt(listContentEnd(item)).number
    for (let number = line + 1; number <= last; number++)
      if (this.indentation(number) && !isBlankQuoteLine(this.state.doc.line(number).text))
        this.shiftLine(number, columns)
  }

  /** Gives an item a number, and keeps what belongs to the item inside it when the number changes its width. */
  setNumber(item: SyntaxNode, value: number, number = itemNumber(this.state, item)) {
    const {state} = this
    if (!number || number.value === value) return
    const digits = String(value)
    this.numbers.push({from: item.from, to: item.from + number.digits.length, insert: digits})
    const shift = digits.length - number.digits.length
    if (!shift) return
    const first = state.doc.lineAt(item.from)
    const indent = item.from - first.from - this.quoteLength(first.text)
    const marker = markerGroupOf(state, item)
    const column = indent + number.digits.length + 1 + (marker?.blanks.length ?? 1)
    const last = state.doc.lineAt(listContentEnd(item)).number
    for (let line = first.number + 1; line <= last; line++)
      if (this.indentation(line) >= column) this.shiftLine(line, shift)
  }

  /** Renumbers the items after one as long as they count on from its number without a break. */
  renumberAfter(item: SyntaxNode, number: number, by: number) {
    let above = item
    for (let previous = number; ; previous++) {
      const next = adjacentSibling(above, 1)
      if (!isListItem(next) || isSplitByGap(this.state, this.visual, above, next)) return
      const current = itemNumber(this.state, next)
      if (current?.value !== previous + 1) return
      this.setNumber(next, current.value + by, current)
      above = next
    }
  }

  private quoteLength(text: string) {
    return quotePrefix(text, this.quoteDepth).length
  }

  private indentation(line: number) {
    const {text} = this.state.doc.line(line)
    return /^[ \t]*/.exec(text.slice(this.quoteLength(text)))![0].length
  }

  /** In the order of their places. */
  get changes(): TextChange[] {
    const changes = [...this.numbers]
    for (const [number, columns] of this.shifts) {
      const {from, text} = this.state.doc.line(number)
      const start = from + this.quoteLength(text)
      if (columns > 0) {
        // A quote marker takes the blank after it, so that one doesn't count as indentation.
        const markerBlank = text[start - from - 1] === ">" ? 1 : 0
        changes.push({from: start, insert: " ".repeat(columns + markerBlank)})
      } else if (columns < 0)
        changes.push({from: start, to: start + Math.min(-columns, this.indentation(number))})
    }
    return changes.sort((a, b) => a.from - b.from)
  }
}
