import {isolateHistory} from "@codemirror/commands"
import {syntaxTree} from "@codemirror/language"
import {visualFilter} from "./visual-filter"

/**
 * Front matter gets its closing line with the opening one. Who types it all the same, right above it, goes to its end;
 * a second one would make a rule or a heading of what follows.
 */
export const frontMatterEndFilter = visualFilter(
  transaction => {
    const {startState, newDoc, newSelection} = transaction
    if (!transaction.docChanged || !transaction.isUserEvent("input.type")) return transaction
    const {doc, selection} = startState
    const line = doc.lineAt(selection.main.head)
    if (line.text !== "--" || newDoc.lineAt(newSelection.main.head).text !== "---") return transaction
    const frontMatter = syntaxTree(startState).topNode.firstChild
    if (frontMatter?.name !== "FrontMatter" || doc.lineAt(frontMatter.to).number !== line.number + 1)
      return transaction
    return {
      changes: {from: line.from, to: line.to + 1},
      selection: {anchor: frontMatter.to - line.length - 1},
      annotations: isolateHistory.of("full"),
      userEvent: "input",
      scrollIntoView: true,
    }
  },
  {inSource: true},
)

/** Text typed in front of properties whose source shows goes into them: there it would make text of them all. */
export const beforeFrontMatterFilter = visualFilter(
  transaction => {
    const {startState, changes} = transaction
    const {head, empty} = startState.selection.main
    const isInFront = empty && head === 0 && transaction.isUserEvent("input.type")
    if (!isInFront || syntaxTree(startState).topNode.firstChild?.name !== "FrontMatter") return transaction
    let insert = ""
    changes.iterChanges((from, to, _fromB, _toB, text) => {
      if (!from && !to && text.lines === 1) insert = text.toString()
    })
    const {from} = startState.doc.line(2)
    return insert
      ? {
          changes: {from, insert},
          selection: {anchor: from + insert.length},
          userEvent: "input.type",
          scrollIntoView: true,
        }
      : transaction
  },
  {inSource: true},
)
