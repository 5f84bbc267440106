import {type Completion, type CompletionResult, pickedCompletion} from "@codemirror/autocomplete"
import {insertNewlineAndIndent} from "@codemirror/commands"
import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import {autoCloseFence} from "../../commands"
import {draftFence, nodeAt, outward, type TextRange, visualModeFacet} from "../../syntax"
import {fenceLanguageNames, findFenceLanguage} from "../../syntax/languages"

const farthest = 512
const opener = /^[>\s]*(?:(?:[-+*]|\d+[.)])[ \t]+)?(?:`{3,}|~{3,})([\p{L}\p{N}_#+.-]*)$/u

/** The language that is being typed behind an opening fence. */
export function fenceLanguageContext(state: EditorState, position: number): TextRange | undefined {
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(position)
  if (ranges.length > 1 || !main.empty || main.head !== position || position - line.from > farthest) return
  const typed = opener.exec(line.text.slice(0, position - line.from))?.[1]
  if (typed === undefined) return
  const isFirstLine = (from: number) => state.doc.lineAt(from).from === line.from
  const draft = draftFence(state)
  const block = [...outward(nodeAt(state, position, -1))].find(({name}) =>
    /^(?:FencedCode|CodeBlock|HTMLBlock|InlineCode)$/.test(name),
  )
  const isOpening =
    (draft && isFirstLine(draft.from)) || (block?.name === "FencedCode" && isFirstLine(block.from))
  return isOpening ? {from: position - typed.length, to: position} : undefined
}

const insertLanguage =
  (from: number, typed: string, name: string) => (view: EditorView, completion: Completion) => {
    const {state} = view
    if (typed !== name)
      view.dispatch({
        changes: {from, to: state.selection.main.head, insert: name},
        selection: {anchor: from + name.length},
        annotations: pickedCompletion.of(completion),
        userEvent: "input.complete",
      })
    // Either way the code's first line comes next.
    if (state.facet(visualModeFacet)) autoCloseFence(view)
    else insertNewlineAndIndent(view)
  }

/** Names that begin with what was typed. One that is whole, as "rs" is, comes first: as it is, or written out. */
function namesFor(typed: string): string[] {
  const names = fenceLanguageNames.filter(name => typed && name.startsWith(typed.toLowerCase()))
  const language = findFenceLanguage(typed)
  if (!language || !names.length || names.includes(typed.toLowerCase())) return names
  const same = names.filter(name => findFenceLanguage(name) === language)
  return [...(same.length ? same : [typed]), ...names.filter(name => !same.includes(name))]
}

/** Languages that begin with what is typed behind an opening fence. */
export function fenceLanguages(state: EditorState, {from, to}: TextRange): CompletionResult | null {
  const typed = state.sliceDoc(from, to)
  const options = namesFor(typed).map(name => ({
    label: name,
    type: "language",
    apply: insertLanguage(from, typed, name),
  }))
  return options.length ? {from, options, filter: false} : null
}
