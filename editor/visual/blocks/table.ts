import type {EditorState} from "@codemirror/state"
import {isSyntaxEnabled} from "../../markdown"
import {readHtmlTable} from "../../markdown/tables"
import {headingSpaceScale} from "../layout/spacing"
import {TableWidget} from "../tables/table-widget"
import type {BlockKind} from "./pass"

const headingMarks = /^ {0,3}(#{1,6})(?:[ \t]|$)/
const rule = /^ {0,3}([-*_])[ \t]*(?:\1[ \t]*){2,}$/

/** How far up something still counts as right above a table, in lines. */
const reach = 3
/** What a heading leaves below itself, relative to its text. */
const spaceBelowHeading = 0.6

/** The space around a table: less where what stands above it brings its own. */
function spaceAround({doc}: EditorState, from: number): string {
  const first = doc.lineAt(from).number
  let above = 1
  for (let line = first - 1; line >= Math.max(1, first - reach); line--) {
    const {text} = doc.line(line)
    if (!text.trim()) continue
    const level = headingMarks.exec(text)?.[1]?.length
    if (level) above = Math.max(0, 1 - spaceBelowHeading * headingSpaceScale[level]!)
    else if (rule.test(text)) above = 0
    break
  }
  return `${(above + 1) / 2}em`
}

/** Tables, written with bars or as HTML. */
export const tableBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {type, from, to} = block
  if (type !== "table" && type !== "html_block") return false
  const source = state.sliceDoc(from, to)
  const isTable =
    type === "table" ||
    (isSyntaxEnabled(editor.syntaxOptions, "html", "html_tables") && readHtmlTable(source) !== undefined)
  if (!isTable) return false
  if (!pass.showsSource(block))
    list.replace({from, to, widget: new TableWidget(editor, source, spaceAround(state, from))}, true)
  return true
}
