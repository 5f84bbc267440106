import {Change, Chunk} from "@codemirror/merge"
import {Text} from "@codemirror/state"
import {compareTexts} from "../../../editor/syntax/raw-text"

/** One place where two texts differ, in whole lines. A last line counts as one with a line feed behind it. */
interface RestoreBlock {
  /** Where it begins in the left text. */
  fromA: number
  /** Its range in the right text. */
  from: number
  to: number
  /** What the left text has there. */
  insert: string
}

/** Finds each difference by itself, however many are scattered over long texts. */
export const comparisonPrecision = {
  override: (left: string, right: string) =>
    compareTexts(left, right).map(({fromA, toA, fromB, toB}) => new Change(fromA, toA, fromB, toB)),
}

const linesOf = (text: string) => Text.of(text.split("\n"))

/** The differences between two texts, each of which can be taken back to the left one. */
export class RestoreBlockSet {
  readonly blocks: readonly RestoreBlock[]
  private applied: ReadonlySet<number> = new Set()
  private undoStack: ReadonlySet<number>[] = []
  private redoStack: ReadonlySet<number>[] = []

  constructor(
    left: string,
    private readonly right: string,
  ) {
    const source = `${left}\n`
    this.blocks = Chunk.build(linesOf(left), linesOf(right), comparisonPrecision).map(
      ({fromA, toA, fromB, toB}) => ({fromA, from: fromB, to: toB, insert: source.slice(fromA, toA)}),
    )
  }

  isApplied(index: number) {
    return this.applied.has(index)
  }

  toggle(index: number) {
    if (!this.blocks[index]) return
    const applied = new Set(this.applied)
    if (!applied.delete(index)) applied.add(index)
    this.choose(applied)
  }

  reset() {
    if (this.applied.size) this.choose(new Set())
  }

  /** False when there is nothing to undo. */
  undo() {
    return this.travel(this.undoStack, this.redoStack)
  }
  redo() {
    return this.travel(this.redoStack, this.undoStack)
  }

  /** The right text with the chosen blocks of the left one. */
  get content(): string {
    const text = `${this.right}\n`
    let end = 0
    const parts = this.blocks.flatMap(({from, to, insert}, index) => {
      if (!this.isApplied(index)) return []
      const before = text.slice(end, from)
      end = to
      return [before, insert]
    })
    return [...parts, text.slice(end)].join("").slice(0, -1)
  }

  private choose(applied: ReadonlySet<number>) {
    this.undoStack.push(this.applied)
    this.redoStack = []
    this.applied = applied
  }

  private travel(from: ReadonlySet<number>[], to: ReadonlySet<number>[]): boolean {
    const applied = from.pop()
    if (!applied) return false
    to.push(this.applied)
    this.applied = applied
    return true
  }
}
