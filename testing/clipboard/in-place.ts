import type {EditorState} from "@codemirror/state"
import {copy, cut, paste} from "./clips"
import {type Fault, pasteFault, type} from "./faults"
import {type Content, copyComplaint, endsComplaint, read, typeComplaint} from "./judge"
import {marked, openText, selections, shown, typedLetter} from "./places"

/** Without a selection, the caret's line is what is copied. */
function selectedOf({seen, state}: Content, {selection}: EditorState) {
  const {from, to, empty} = selection.main
  const line = state.doc.lineAt(from)
  const [start, end] = empty ? [line.from, line.to] : [from, to]
  return seen.filter(({position}) => position >= start && position < end)
}

/** Copies all that can be selected of a text, cuts it, and puts it back where it was, once and twice. */
export function faultsInPlace(text: string): Fault[] {
  const faults: Fault[] = []
  const start = openText(text, "copied")
  const source = read(start)
  for (const state of selections(start)) {
    const selected = selectedOf(source, state)
    const clip = copy(state)
    const check = (complaint: string | undefined, ...steps: string[]) => {
      if (complaint) faults.push({complaint, steps: [marked(state), ...steps]})
    }
    const content = read(openText(clip.plain, "copied"))
    check(copyComplaint(source, selected, content) ?? endsComplaint(state, clip.plain), shown(clip.plain))

    const back = paste(cut(state), clip)
    if (!back.doc.eq(state.doc)) {
      check("cut text doesn't come back as it was", marked(back))
      continue
    }
    const last = selected.at(-1)
    const {head} = back.selection.main
    const index = source.seen.filter(({position}) =>
      last ? position <= last.position : position < head,
    ).length
    const written = type(back)
    check(typeComplaint(read(back), typedLetter, index, read(written)), marked(back), marked(written))
    const twice = pasteFault(back, clip)
    if (twice) faults.push({...twice, steps: [marked(state), ...twice.steps]})
  }
  return faults
}
