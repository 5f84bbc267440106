// The same with real keys in the cells of a table: nothing but the text may change, and the page shows what is written.
import type {Page} from "playwright-core"
import {afterAll, beforeAll, expect, it} from "vitest"
import type {} from "../../dev/typing/main"
import {openPage} from "../browser"
import {type Random, randomBy} from "../random"
import {isLetter, letters} from "./notes"

/** New ones with WRITING_SESSIONS=1000, from WRITING_SEED on. */
const count = Math.min(1000, Number(process.env.WRITING_SESSIONS ?? 12))
const first = Number(process.env.WRITING_SEED ?? 1)

let page: Page
beforeAll(async () => {
  page = await openPage("dev/typing/index.html", {permissions: ["clipboard-read", "clipboard-write"]})
  await page.waitForFunction(() => window.editor)
})
afterAll(() => page?.context().close())

const drawn = () =>
  page.evaluate(async () => {
    for (let frame = 0; frame < 2; frame++) {
      await new Promise(requestAnimationFrame)
      await new Promise(resolve => setTimeout(resolve))
    }
  })

const now = () =>
  page.evaluate(() => {
    const input = document.querySelector(".qz-cell-input")
    const selection = getSelection()!
    const isOpen = input?.contains(document.activeElement) ?? false
    const before = document.createRange()
    if (input?.contains(selection.focusNode)) {
      before.selectNodeContents(input)
      before.setEnd(selection.focusNode!, selection.focusOffset)
    }
    return {
      text: window.editor.view.state.doc.toString(),
      /** What the table shows, cell by cell; the open one with the marks around its caret. */
      cells: [...document.querySelectorAll(".qz-table-widget :is(th, td)")].map(cell =>
        (cell.querySelector(".cm-content") ?? cell).textContent.trim(),
      ),
      isOpen,
      beforeCaret: isOpen ? before.toString() : "",
      afterCaret: isOpen ? input!.textContent.slice(before.toString().length) : "",
      selected: selection.toString(),
    }
  })
/** What is pasted twice can't be told from what should be gone. */
const emptyClipboard = () => page.evaluate(() => navigator.clipboard.writeText(""))

type Moment = Awaited<ReturnType<typeof now>>

const formats = [
  ["**", "**"],
  ["*", "*"],
  ["~~", "~~"],
  ["`", "`"],
  ["==", "=="],
  ["[", "](u)"],
  ["<u>", "</u>"],
] as const

function randomTable(random: Random): string {
  const letter = letters("written")
  const words = () =>
    Array.from({length: 1 + random.below(4)}, () => (random.chance(0.3) ? " " : "") + letter())
  const part = () => {
    const [open, close] = random.chance(0.4) ? random.pick(formats) : ["", ""]
    return open + words().join("").trim() + close
  }
  const cell = () =>
    random.chance(0.15)
      ? ""
      : Array.from({length: 1 + random.below(2)}, part).join(random.pick([" ", "<br>"]))
  const columns = 1 + random.below(3)
  const row = (cell: () => string) => `| ${Array.from({length: columns}, cell).join(" | ")} |`
  return [row(cell), row(() => "---"), ...Array.from({length: 1 + random.below(2)}, () => row(cell))].join(
    "\n",
  )
}

/** What each key may take of a cell's letters where none are selected. */
const takes: Record<string, number> = {
  Backspace: 1,
  Delete: 1,
  "Control+Backspace": 10,
  "Control+Delete": 10,
  "Control+x": Number.POSITIVE_INFINITY,
}
const keys = [
  ...["type", "type", "type", "type", "Space", "Enter", "Shift+Enter", "Control+b", "Control+i"],
  ...["Tab", "Shift+Tab", "ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "Home", "End"],
  ...["Shift+Home", "Shift+End", "Control+a", "Control+v", ...Object.keys(takes)],
]
const isMove = (key: string) => /Tab|Arrow|Home|End|Control\+a/.test(key)

const lettersIn = (text: string) => [...text].filter(isLetter)

function complaint(key: string, typed: string, before: Moment, after: Moment): string | undefined {
  const [old, written] = [lettersIn(before.text), lettersIn(after.text)]
  const lost = old.filter(letter => !written.includes(letter))
  const isSelected = lost.every(letter => before.selected.includes(letter))
  if (before.selected && !isMove(key) ? !isSelected : lost.length > (takes[key] ?? 0))
    return `${lost.join("")} is lost`
  if (new Set(written).size < written.length) return "a letter stands there twice"
  if (typed && !after.beforeCaret.endsWith(typed)) return "what was typed stands elsewhere"
  if (lettersIn(after.cells.join("")).join("") !== written.join("")) return "the page shows something else"
  if (!after.isOpen && !isMove(key)) return "the cell is closed"
  if (!/^above\n\n(?:\|.*\|\n)+\nbelow$/.test(after.text)) return "the table is none any more"
}

/** Presses keys in a random table, up to the first one that a person would complain of. */
async function session(seed: number): Promise<string | undefined> {
  const random = randomBy(seed)
  const nextLetter = letters("typed")
  const table = `above\n\n${randomTable(random)}\n\nbelow`
  await page.evaluate(table => window.editor.setContent(table), table)
  await emptyClipboard()
  await drawn()
  let before = await now()
  const steps: string[] = []
  const fault = (complaint: string) => [`${seed}: ${complaint}`, table, ...steps.slice(-6)].join("\n")
  for (let step = 0; step < 14; step++) {
    if (!before.isOpen) {
      await page.locator(".qz-table-widget :is(th, td)").nth(random.below(before.cells.length)).click()
      await drawn()
      before = await now()
    }
    const key = random.pick(keys)
    // Marks that show are deleted like letters.
    const around = before.beforeCaret.slice(-1) + before.afterCaret.slice(0, 1)
    if (key in takes && !before.selected && /[^\s\u4e00-\ud7a3]/.test(around)) continue
    const typed = key === "type" ? nextLetter() : ""
    await (typed ? page.keyboard.insertText(typed) : page.keyboard.press(key))
    await drawn()
    if (key === "Control+v") await emptyClipboard()
    const after = await now()
    steps.push(`${typed || key}: ${after.beforeCaret}‸${after.afterCaret}\n${after.text}`)
    // Backspace takes an empty table away.
    if (key === "Backspace" && !after.cells.length && !before.cells.join("").trim()) return
    const found = complaint(key, typed, before, after)
    if (found) return fault(found)
    before = after
  }
  await page.keyboard.press("Escape")
  await drawn()
  const left = await now()
  if (/[*~=`]/.test(left.cells.join(""))) return fault(`signs show: ${left.cells.join("|")}`)
  await page.evaluate(text => {
    window.editor.setContent("")
    window.editor.setContent(text)
  }, left.text)
  await drawn()
  const anew = await now()
  if (anew.cells.join("|") !== left.cells.join("|"))
    return fault("drawn anew, the table shows something else")
}

it("keys in a table's cells do what a person expects", async () => {
  const faults: string[] = []
  for (let seed = first; seed < first + count; seed++) {
    const fault = await session(seed)
    if (fault) faults.push(fault)
  }
  expect(faults.toSorted((a, b) => a.length - b.length)).toEqual([])
}, 3_600_000)
