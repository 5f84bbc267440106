// Enter and Backspace in the cells of pipe tables, whose lines are parted by tags.
import {paragraphBreak} from "../../markdown/tables"
import {codeContextAt} from "../../syntax"
import {type MarkdownInput, markCellBreak, type TableView} from "../../visual"
import {outsideMarksAt, splitPointAt} from "../inline-markup/split"
import {replacingSelection} from "../replace/selection"

const isInCode = ({view}: MarkdownInput) => codeContextAt(view.state) !== undefined

/** Parts the text at the caret, or in place of the selection, so that both parts keep their formatting. */
const breakText = (markup?: string) =>
  replacingSelection(({state, dispatch}) => {
    const {head} = state.selection.main
    const place = outsideMarksAt(state, head)
    // Marks reach over a line break, but not from one paragraph to the next.
    const {
      before = "",
      after = "",
      ...split
    } = markup ? splitPointAt(state, head) : {from: place, to: place, close: "", open: ""}
    const at = split.from + split.close.length + before.length
    dispatch(
      state.update({
        changes: {...split, insert: `${split.close}${before}\n${after}${split.open}`},
        selection: {anchor: at + 1 + after.length + split.open.length},
        effects: markup === undefined ? [] : markCellBreak.of({at, markup}),
        scrollIntoView: true,
        userEvent: "input",
      }),
    )
    return true
  })

/** Enter: another paragraph. */
export function splitParagraph({view, readsBreaks}: MarkdownInput): true {
  if (readsBreaks) breakText(paragraphBreak)(view)
  return true
}

/** Shift-Enter: another line, but not above the first one. */
export function insertLineBreak(input: MarkdownInput): true {
  const {view} = input
  const {from, empty} = view.state.selection.main
  if (isInCode(input)) view.dispatch(view.state.replaceSelection(" "), {userEvent: "input.type"})
  else if (input.readsBreaks && !(empty && from === 0)) breakText()(view)
  return true
}

/** Whether Backspace in the first cell takes the whole table away. */
export function isEmptyTable({model}: TableView): boolean {
  return model.grid.cells.every(cell => {
    const source = model.value(cell)
    return !source.replace(/<\/?p>|<br\s*\/?>|&nbsp;/gi, "").trim()
  })
}
