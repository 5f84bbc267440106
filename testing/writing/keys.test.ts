// The same with real keys in a page: also the keyboard has to stay where one can go on writing.
import {expect, it} from "vitest"
import type {} from "../../dev/typing/main"
import {clipboardAccess} from "../browser"
import {page, useTypingPage} from "../editor-page"
import {randomBy} from "../random"
import {apply, open} from "./edits"
import {complaint, type Made} from "./judge"
import {randomNote} from "./notes"
import {see} from "./seen"

/** New ones with WRITING_SESSIONS=1000, from WRITING_SEED on. */
const count = Math.min(1000, Number(process.env.WRITING_SESSIONS ?? 12))
const first = Number(process.env.WRITING_SEED ?? 1)

useTypingPage(clipboardAccess)

const drawn = () =>
  page.evaluate(() => new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve))))

const now = () =>
  page.evaluate(() => {
    const {view} = window.editor
    const {anchor, head} = view.state.selection.main
    const {activeElement} = document
    return {
      text: view.state.doc.toString(),
      anchor,
      head,
      isText: activeElement === view.contentDOM,
      isEditor: activeElement !== document.body && view.dom.contains(activeElement),
    }
  })
type Moment = Awaited<ReturnType<typeof now>>

const moves = [
  "ArrowUp",
  "ArrowDown",
  "ArrowLeft",
  "ArrowRight",
  "Home",
  "End",
  "Control+Home",
  "Control+End",
]
const selections = ["ArrowDown", "ArrowUp", "ArrowRight", "ArrowLeft", "End", "Home"].map(
  key => `Shift+${key}`,
)
const edits: [key: string, takes?: Made["takes"]][] = [
  ["type"],
  ["type"],
  ["type"],
  ["Delete", "letter"],
  ["Backspace", "letter"],
  ["Enter"],
  ["Control+x", "line"],
  ["Control+Backspace", "word"],
  ["Control+Delete", "word"],
]

const stateOf = ({text, anchor, head}: Moment) =>
  apply(open(text), {selection: {anchor, head}, filter: false})

const around = ({text, head}: Moment) => text.slice(Math.max(0, head - 1), head + 1)

function marked({text, anchor, head}: Moment) {
  const [from, to] = [Math.min(anchor, head), Math.max(anchor, head)]
  return `${text.slice(0, from)}‸${from < to ? `${text.slice(from, to)}‸` : ""}${text.slice(to)}`
}

/** Presses keys in a random note, up to the first one that a person would complain of. */
async function session(seed: number): Promise<string | undefined> {
  const random = randomBy(seed)
  const note = randomNote(random)
  const seen = see(open(note)).filter(({look}) => !/^(?:TableCell|FrontMatter)/.test(look))
  if (!seen.length) return
  const anchor = random.pick(seen).position
  await page.evaluate(
    ([note, anchor]) => {
      window.editor.setContent(note)
      window.editor.view.dispatch({selection: {anchor}})
      window.editor.focus()
    },
    [note, anchor] as const,
  )
  await drawn()
  for (let letter = 65; letter < 73; letter++) {
    const keys = Array.from({length: random.below(3)}, () => random.pick(moves))
    if (random.chance(0.5)) keys.push(random.pick(selections))
    for (const key of keys) await page.keyboard.press(key)
    await drawn()
    const before = await now()
    const [edit, takes] = random.pick(edits)
    const typed = edit === "type" ? String.fromCharCode(letter) : ""
    await page.keyboard.press(typed ? `Shift+${typed}` : edit)
    await drawn()
    // What waits for text is tidied up once the caret leaves.
    const isWaiting = takes && /^[ *~=`[\n]|[ *~=`\]]$/.test(around(await now()))
    if (isWaiting) await page.keyboard.press("Control+Home")
    await drawn()
    const after = await now()
    const fault = (complaint: string) =>
      `${seed} ${[...keys, typed || edit].join(" ")}: ${complaint}\n${marked(before)}\n=>\n${marked(after)}`
    if (!after.isEditor) return fault("the keyboard is gone")
    // A card that is selected takes no letters, and fields of properties have their own text.
    if (typed && before.isText && !after.text.includes(typed)) return fault("what was typed is lost")
    if (!before.isText || !after.isText) continue
    const made = {before: stateOf(before), after: stateOf(after), typed, takes, breaks: edit === "Enter"}
    const found = complaint(made)
    if (found) return fault(found)
  }
}

it("keys do what a person expects", async () => {
  const faults: string[] = []
  for (let seed = first; seed < first + count; seed++) {
    const fault = await session(seed)
    if (fault) faults.push(fault)
  }
  expect(faults.toSorted((a, b) => a.length - b.length)).toEqual([])
}, 3_600_000)
