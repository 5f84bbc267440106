import type {Range, Text} from "@codemirror/state"
import {Decoration, type DecorationSet, type WidgetType} from "@codemirror/view"
import type {TextRange} from "../../syntax"
import {type ReplacedRange, ReplacedRanges} from "./replaced-ranges"
import type {RevealTests} from "./reveal"

const hidden = Decoration.replace({})
const glued = Decoration.mark({class: "qz-glued", inclusive: true})
const unseen = Decoration.mark({class: "qz-unseen-mark"})
const sourceMarker = Decoration.mark({class: "qz-source-marker"})

/**
 * The framework puts four elements where something is hidden. From this number of hidden marks on, which is that of
 * some hundred formatted words on the screen, they would be felt at each key.
 */
const mostReplacedMarks = 500

type MarkSpec = Parameters<typeof Decoration.mark>[0]

/** Gathers the decorations of one build. Empty ranges are left out. */
export class DecorationList {
  readonly ranges: Range<Decoration>[] = []
  readonly replaced = new ReplacedRanges()
  private readonly hiddenMarks: TextRange[] = []

  constructor(
    private readonly doc: Text,
    readonly tests: RevealTests,
  ) {}

  /** Makes text disappear; the caret steps over it. Line breaks stay. */
  hide(from: number, to: number) {
    if (this.tests.searched(from, to)) return
    for (let start = from; start < to; ) {
      const line = this.doc.lineAt(start)
      const end = Math.min(line.to, to)
      if (start < end) this.ranges.push(hidden.range(start, end))
      start = line.to + 1
    }
  }

  /** Shows Markdown marks as what they are. */
  marker(from: number, to: number) {
    if (from < to) this.ranges.push(sourceMarker.range(from, to))
  }

  /**
   * Keeps a line from breaking beside something that is hidden or replaced, as the text itself wouldn't let it.
   * Only for what shows as source while the caret is beside it.
   */
  glue(from: number, to: number) {
    if (from < to) this.ranges.push(glued.range(from, to))
  }

  /** Hides marks within a line's text, or shows them as what they are. */
  hideOrMark(show: boolean, from: number, to: number) {
    if (show) this.marker(from, to)
    else if (from < to && !this.tests.searched(from, to)) this.hiddenMarks.push({from, to})
  }

  /** Marks side by side, such as those behind a link's text, hide as one: each place costs elements in the page. */
  private hideMarks() {
    const joined: TextRange[] = []
    for (const {from, to} of this.hiddenMarks.sort((a, b) => a.from - b.from)) {
      const last = joined.at(-1)
      if (last && last.to >= from) last.to = Math.max(last.to, to)
      else joined.push({from, to})
    }
    const isCrowded = joined.length > mostReplacedMarks
    for (const {from, to} of joined) {
      // What is only unseen has no place to scroll to, as the start of a heading must have.
      if (isCrowded && from > this.doc.lineAt(from).from) {
        if (!this.tests.searched(from, to)) this.ranges.push(unseen.range(from, to))
      } else {
        this.hide(from, to)
        this.glue(from, to)
      }
    }
  }

  mark(from: number, to: number, spec: MarkSpec) {
    if (from < to) this.ranges.push(Decoration.mark(spec).range(from, to))
  }

  /** Gives the line of a position classes and attributes. */
  line(position: number, attributes: Record<string, string>) {
    this.ranges.push(Decoration.line({attributes}).range(this.doc.lineAt(position).from))
  }

  /** Puts a widget before (side -1) or behind (side 1) a position. Echoes never stop the caret. */
  widget(position: number, widget: WidgetType, side: number, spec: {block?: boolean; qzEcho?: boolean} = {}) {
    this.ranges.push(Decoration.widget({widget, side, ...spec}).range(position))
  }

  /** Puts a widget in place of text. Only blocks may reach over the end of a line. */
  replace({from, to, widget, anchor}: ReplacedRange, block = false) {
    if (from >= to || this.tests.searched(from, to)) return
    if (!block && to > this.doc.lineAt(from).to) return
    this.ranges.push(Decoration.replace({widget, block}).range(from, to))
    this.replaced.add({from, to, widget, anchor})
  }

  /** Puts a widget in place of several lines' text, on the line on which it begins. Only for what the state decorates. */
  replaceLines({from, to, widget}: ReplacedRange) {
    if (this.tests.searched(from, to)) return
    this.ranges.push(Decoration.replace({widget}).range(from, to))
    this.replaced.add({from, to, widget})
  }

  toSet(): DecorationSet {
    this.hideMarks()
    return Decoration.set(this.ranges, true)
  }
}
