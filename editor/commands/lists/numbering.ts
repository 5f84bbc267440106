import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {adjacentSibling, isBlankQuoteLine, isListItem} from "../../syntax"
import {contentColumn, indentation, indentationOf} from "./indentation"
import {isSplitByGap, lastNestedItem, listContentEnd, markerGroupOf} from "./items"

interface ItemNumber {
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
  const last = lastNestedItem(parent)
  const number = last && itemNumber(state, last)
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
  private readonly markers: TextChange[] = []
  private readonly shifts = new Map<number, number>()

  /**
   * @param quoteDepth number of quotes around the list: indentation counts from after their markers
   * @param isFixed tells the lines that stay where they are when a number changes its width
   */
  constructor(
    private readonly state: EditorState,
    private readonly visual: boolean,
    private readonly quoteDepth: number,
    private readonly isFixed: (line: number) => boolean = () => false,
  ) {}

  /** Moves the text of a line to the right, or below 0 to the left as far as its indentation goes. */
  shiftLine(line: number, columns: number) {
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
    if (number && number.value !== value) this.replaceStart(item, number.digits, String(value))
  }

  /**
   * Makes an item one of another list.
   * @param hasBox whether the items there have one: a box that is set for some text stays
   */
  setMarker(item: SyntaxNode, marker: string, hasBox?: boolean) {
    const group = markerGroupOf(this.state, item)
    if (!group) return
    const start = item.from + group.length
    const isEmpty = start >= this.state.doc.lineAt(item.from).to
    if (group.marker !== marker) this.replaceStart(item, group.marker, marker)
    if (hasBox && !group.box) this.markers.push({from: start, insert: "[ ] "})
    if (hasBox === false && isEmpty) this.markers.push({from: start - group.box.length, to: start})
  }

  private replaceStart(item: SyntaxNode, old: string, start: string) {
    const {state} = this
    this.markers.push({from: item.from, to: item.from + old.length, insert: start})
    const shift = start.length - old.length
    if (!shift) return
    const column = contentColumn(state, item, this.quoteDepth)
    const last = state.doc.lineAt(listContentEnd(item)).number
    for (let line = state.doc.lineAt(item.from).number + 1; line <= last; line++)
      if (!this.isFixed(line) && this.indentation(line) >= column) this.shiftLine(line, shift)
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

  private indentation(line: number) {
    return indentationOf(this.state.doc.line(line).text, this.quoteDepth).columns
  }

  /** In the order of their places. */
  get changes(): TextChange[] {
    const {doc} = this.state
    const lines = [...this.shifts.keys()].map(number => doc.line(number))
    const withTabs = lines.some(({text}) => text.startsWith("\t"))
    const changes = [...this.markers]
    for (const line of lines) {
      const {from, to, columns} = indentationOf(line.text, this.quoteDepth)
      const shift = this.shifts.get(line.number)!
      // A quote marker takes the blank after it, so that one doesn't count as indentation.
      const markerBlank = shift > 0 && line.text[from - 1] === ">" ? 1 : 0
      if (!shift || from === line.length) continue
      const insert = indentation(Math.max(0, columns + shift) + markerBlank, withTabs)
      changes.push({from: line.from + from, to: line.from + to, insert})
    }
    return changes.sort((a, b) => a.from - b.from)
  }
}
