import type {EditorState} from "@codemirror/state"
import type {Clip} from "../../editor/commands/clipboard/pasting/clip"
import {asLines, asPlainText, asWebPage, copy} from "./clips"
import {type Fault, pasteFault} from "./faults"
import {caretPlaces, marked, openText, select, selections, shown} from "./places"
import {sources, targets} from "./texts"

interface Copied extends Clip {
  way: string
  from: EditorState
}

const ways = {
  "in the editor": (clip: Clip) => clip,
  "as plain text": asPlainText,
  "as lines": asLines,
  "as a web page": asWebPage,
}

/** A web page has no formulas, and no line break at its end. */
const isOnPages = ({slice: {text}}: Clip) => text.trim() !== "" && !/\$|\\\s*$/.test(text)

/** One selection for each kind of content that a clipboard gets: which letters it has makes no difference. */
function allClips(): Copied[] {
  const clips = new Map<string, Copied>()
  for (const text of Object.values(sources))
    for (const from of selections(openText(text, "copied"))) {
      const clip = copy(from)
      const {plain, slice} = clip
      // The end of a block does what Enter does.
      if (/^\s*\n\s*$/.test(slice.text)) continue
      const contents = {
        "in the editor": {plain, slice},
        "as plain text": plain,
        "as lines": plain,
        "as a web page": slice.text,
      }
      for (const [way, content] of Object.entries(contents) as [keyof typeof ways, unknown][]) {
        const kind = JSON.stringify([way, content]).replace(/[\u4e00-\u4fff]+/g, "x")
        if (!plain || clips.has(kind) || (way === "as a web page" && !isOnPages(clip))) continue
        const {plain: text, slice: pasted, isRich} = ways[way](clip)
        clips.set(kind, {way, from, plain: text, slice: pasted, isRich})
      }
    }
  return [...clips.values()]
}

/** Pastes everything at every place; of so many cases one, from the given one on. */
export function faultsEverywhere(share: number, first: number): Fault[] {
  const faults: Fault[] = []
  const carets = Object.values(targets).flatMap(text => {
    const start = openText(text, "there")
    return caretPlaces(start).map(place => select(start, place))
  })
  let turn = -first
  for (const clip of allClips())
    for (const caret of carets) {
      if (turn++ % share !== 0) continue
      const fault = pasteFault(caret, clip)
      const copied = `${marked(clip.from)}\n=>\n${JSON.stringify(shown(clip.slice.text))} ${clip.way}`
      if (fault) faults.push({complaint: fault.complaint, steps: [copied, ...fault.steps]})
    }
  return faults
}
