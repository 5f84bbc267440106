import {expect, it} from "vitest"
import {sliceOf} from "../../editor/commands/clipboard/slice"
import {undoAll} from "../writing/edits"
import {see} from "../writing/seen"
import {paste} from "./clips"
import {type Fault, report} from "./faults"
import {marked, openText, selections} from "./places"
import {targets} from "./texts"

const pasted = [
  "\uac01",
  "\uac01\n\uac02\n",
  "- \uac01\n- \uac02",
  "# \uac01\n\n\uac02",
  "```\n\uac01\uac02\n```",
]

/** Pastes text of another program over all that can be selected: that goes, and every other letter stays. */
function faultsOver(text: string): Fault[] {
  const faults: Fault[] = []
  for (const state of selections(openText(text, "there"))) {
    const {from, to, empty} = state.selection.main
    const lettersWhere = (isWanted: (position: number) => boolean) =>
      see(state)
        .filter(({position}) => isWanted(position))
        .map(({letter}) => letter)
        .join("")
    for (const plain of empty ? [] : pasted) {
      const after = paste(state, {plain, slice: sliceOf(plain), isRich: false})
      const letters = see(after).map(({letter}) => letter)
      const expected =
        lettersWhere(position => position < from) +
        plain.replace(/[^\uac01\uac02]/g, "") +
        lettersWhere(position => position >= to)
      const steps = [marked(state), JSON.stringify(plain), marked(after)]
      if (letters.join("") !== expected) faults.push({complaint: "other letters are there", steps})
      if (!undoAll(after).doc.eq(state.doc)) faults.push({complaint: "undo leads elsewhere", steps})
    }
  }
  return faults
}

it.each(Object.entries(targets))("what is pasted over a selection takes its place: %s", (_name, text) =>
  expect(report(faultsOver(text))).toEqual([]),
)
