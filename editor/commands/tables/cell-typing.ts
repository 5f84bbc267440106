// Enter and Backspace in the cells of pipe tables, whose lines are parted by tags.
import {paragraphBreak} from "../../markdown/tables"
import {codeContextAt} from "../../syntax"
import {type MarkdownInput, markCellBreak, type TableView} from "../../visual"

const isInCode = ({view}: MarkdownInput) => codeContextAt(view.state) !== undefined

function insertBreak({view}: MarkdownInput, markup?: string) {
  const {from, to} = view.state.selection.main
  view.dispatch({
    changes: {from, to, insert: "\n"},
    selection: {anchor: from + 1},
    effects: markup === undefined ? [] : markCellBreak.of({at: from, markup}),
    scrollIntoView: true,
    userEvent: "input",
  })
}

/** Enter: another paragraph. */
export function splitParagraph(input: MarkdownInput): true {
  if (input.readsBreaks) insertBreak(input, paragraphBreak)
  return true
}

/** Shift-Enter: another line, but not above the first one. */
export function insertLineBreak(input: MarkdownInput): true {
  const {view} = input
  const {from, empty} = view.state.selection.main
  if (isInCode(input)) view.dispatch(view.state.replaceSelection(" "), {userEvent: "input.type"})
  else if (input.readsBreaks && !(empty && from === 0)) insertBreak(input)
  return true
}

/** Whether Backspace in the first cell takes the whole table away. */
export function isEmptyTable({model}: TableView): boolean {
  return model.grid.cells.every(cell => {
    const source = model.value(cell)
    return !source.replace(/<\/?p>|<br\s*\/?>|&nbsp;/gi, "").trim()
  })
}
