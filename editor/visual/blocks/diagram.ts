import type {EditorState} from "@codemirror/state"
import type {EditorWith} from "../../context"
import type {IndexedBlock} from "../../markdown/block-index/records"
import {isLanguageDrawn} from "../diagrams/languages"
import {DiagramWidget} from "./diagram-widget"
import type {BlockKind} from "./pass"
import {holdsSelection, overlapsSelection} from "./selection-tests"

/** The language of a block that is drawn: a text diagram whose language is switched on, or a formula. */
function drawnLanguage({syntaxOptions}: EditorWith<"syntaxOptions">, {type, language = ""}: IndexedBlock) {
  if (type === "math") return "katex"
  return type === "fence" && isLanguageDrawn(syntaxOptions, language) ? language : undefined
}

const closingFence = /^[ \t]*(?:`{3,}|~{3,})[ \t]*$/

/** Whether typing at the end of a block goes on with it. */
const isOpen = ({doc}: EditorState, {type, to}: IndexedBlock) =>
  type === "fence" && !closingFence.test(doc.lineAt(to).text)

/** Diagrams and formulas: drawn, or as source with the drawing below it while the caret is in the source. */
export const diagramBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {from, to, content = ""} = block
  const language = drawnLanguage(editor, block)
  if (!language) return false
  const isEdited = pass.asks(holdsSelection, from + 1, isOpen(state, block) ? to : to - 1)
  const isSelected = pass.asks(overlapsSelection, from, to)
  const equationsAbove = pass.countEquations(language, content)
  const draw = (isPreview: boolean) =>
    new DiagramWidget(editor, language, content, equationsAbove, to - from, isPreview, isSelected)
  if (isEdited || pass.showsSource(block)) {
    list.line(Math.min(state.doc.lineAt(from).to + 1, to), {class: "qz-drawn-source"})
    list.widget(to, draw(true), 1, {block: true})
  } else if (content.trim()) list.replace({from, to, widget: draw(false)}, true)
  return true
}
