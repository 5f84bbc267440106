import {type EditorSelection, type Range, RangeSet, RangeValue} from "@codemirror/state"

/** A question about the selection, asked of a range of the document. */
export type SelectionTest = (selection: EditorSelection, from: number, to: number) => boolean

/** Whether all that is selected lies in the range or at its edges. */
export const holdsSelection: SelectionTest = ({main}, from, to) => main.from >= from && main.to <= to

/** Whether selected text and the range have something in common. */
export const overlapsSelection: SelectionTest = ({ranges}, from, to) =>
  ranges.some(range => !range.empty && range.from < to && range.to > from)

/** A question that was asked of a range. Text that is typed at the range's edges belongs to it. */
export class AskedTest extends RangeValue {
  override startSide = -1
  override endSide = 1

  constructor(readonly test: SelectionTest) {
    super()
  }
}

export type AskedTests = RangeSet<AskedTest>

export const askedTests = (asked: Range<AskedTest>[]): AskedTests => RangeSet.of(asked, true)

/** Whether another selection gives one of the questions another answer. */
export function changesAnswers(asked: AskedTests, before: EditorSelection, after: EditorSelection): boolean {
  let changes = false
  for (const {ranges} of [before, after])
    for (const range of ranges)
      asked.between(range.from, range.to, (from, to, {test}) => {
        changes ||= test(before, from, to) !== test(after, from, to)
        return changes ? false : undefined
      })
  return changes
}
