// What a person would complain of once a phrase is composed: that it isn't there, or that typing it gives another text.
import type {Moment} from "./moment"

/** Cells, properties and the line below the note have inputs of their own. */
function inputComplaint(before: Moment, after: Moment, phrase: string): string | undefined {
  const words = (text: string) => text.replace(/[^\u4e00-\u9fff]/g, "")
  const signs = (text: string) => text.replace(/[\s\-|]/g, "")
  const rest = after.text.replace(phrase, "")
  if (words(rest) !== words(before.text).replace(words(before.selected), ""))
    return "letters are lost or moved"
  if (!before.selected && signs(rest) !== signs(before.text)) return "signs are lost or moved"
  const isTail = before.active.includes("virtual-tail")
  // What stands before it may be drawn by now.
  if (!isTail && !after.before.endsWith(phrase)) return "the caret isn't behind the phrase"
}

/** @param typed what came of the phrase when it was typed at once, where the note's own text has the keyboard */
export function complaints(before: Moment, after: Moment, phrase: string, typed?: Moment): string[] {
  const found: (string | undefined)[] = []
  if (after.isComposing) found.push("the editor still composes")
  if (after.begun !== before.begun + 1) found.push(`begun ${after.begun - before.begun} times`)
  // One that was given up is nowhere.
  const count = phrase ? after.text.split(phrase).length - 1 : 1
  if (count !== 1) found.push(count ? "the phrase is there twice" : "the phrase is lost")
  else if (!typed) found.push(inputComplaint(before, after, phrase))
  else if (typed.text !== after.text) found.push("typing gives another text")
  // Behind the last deleted letter, a caret may stand on either side of a mark.
  else if (phrase && typed.head !== after.head) found.push("typing leaves the caret elsewhere")
  return found.filter(one => one !== undefined)
}
