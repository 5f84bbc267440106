// The same with real keys in the cells of a table: nothing but the text may change, and the page shows what is written.
import {expect, it} from "vitest"
import type {} from "../../dev/typing/main"
import {clipboardAccess} from "../browser"
import {page, useTypingPage} from "../editor-page"
import {type Random, randomBy} from "../random"
import {isLetter, letters} from "./notes"

/** New ones with WRITING_SESSIONS=1000, from WRITING_SEED on. */
const count = Math.min(1000, Number(process.env.WRITING_SESSIONS ?? 8))
const first = Number(process.env.WRITING_SEED ?? 1)

useTypingPage(clipboardAccess)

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

/** How a table is written: its rows, and what formats text in its cells. */
const kinds = {
  Markdown: {
    formats: [
      ["**", "**"],
      ["*", "*"],
      ["~~", "~~"],
      ["`", "`"],
      ["==", "=="],
      ["[", "](u)"],
      ["<u>", "</u>"],
    ],
    write: (rows: string[][]) =>
      [rows[0]!, rows[0]!.map(() => "---"), ...rows.slice(1)].map(row => `| ${row.join(" | ")} |`).join("\n"),
    pattern: /^above\n\n(?:\|.*\|\n)+\nbelow$/,
  },
  HTML: {
    formats: [
      ["<b>", "</b>"],
      ["<em>", "</em>"],
      ["<code>", "</code>"],
      ['<a href="u">', "</a>"],
      ["<p>", "</p>"],
    ],
    write: (rows: string[][]) =>
      `<table>\n${rows.map(row => `<tr><td>${row.join("</td><td>")}</td></tr>`).join("\n")}\n</table>`,
    pattern: /^above\n\n<table>[\s\S]*<\/table>\n\nbelow$/,
  },
} as const
type Kind = (typeof kinds)[keyof typeof kinds]

function randomTable(random: Random, {formats, write}: Kind): string {
  const letter = letters("written")
  const repeat = <Part>(least: number, most: number, make: () => Part) =>
    Array.from({length: least + random.below(most - least + 1)}, make)
  const part = () => {
    const [open, close] = random.chance(0.4) ? random.pick<readonly [string, string]>(formats) : ["", ""]
    const words = repeat(1, 4, () => (random.chance(0.3) ? " " : "") + letter())
    return open + words.join("").trim() + close
  }
  const cell = () => (random.chance(0.15) ? "" : repeat(1, 2, part).join(random.pick([" ", "<br>"])))
  const columns = 1 + random.below(3)
  return write(repeat(2, 3, () => Array.from({length: columns}, cell)))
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

function complaint(
  {pattern}: Kind,
  key: string,
  typed: string,
  before: Moment,
  after: Moment,
): string | undefined {
  const [old, written] = [lettersIn(before.text), lettersIn(after.text)]
  const lost = old.filter(letter => !written.includes(letter))
  const isSelected = lost.every(letter => before.selected.includes(letter))
  if (before.selected && !isMove(key) ? !isSelected : lost.length > (takes[key] ?? 0))
    return `${lost.join("")} is lost`
  if (new Set(written).size < written.length) return "a letter stands there twice"
  if (typed && !after.beforeCaret.endsWith(typed)) return "what was typed stands elsewhere"
  if (lettersIn(after.cells.join("")).join("") !== written.join("")) return "the page shows something else"
  if (!after.isOpen && !isMove(key)) return "the cell is closed"
  if (!pattern.test(after.text)) return "the table is none any more"
}

/** Presses keys in a random table, up to the first one that a person would complain of. */
async function session(kind: Kind, seed: number): Promise<string | undefined> {
  const random = randomBy(seed)
  const nextLetter = letters("typed")
  const table = `above\n\n${randomTable(random, kind)}\n\nbelow`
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
    const found = complaint(kind, key, typed, before, after)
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

it.each(Object.entries(kinds))(
  "keys in the cells of %s tables do what a person expects",
  async (_name, kind) => {
    const faults: string[] = []
    for (let seed = first; seed < first + count; seed++) {
      const fault = await session(kind, seed)
      if (fault) faults.push(fault)
    }
    expect(faults.toSorted((a, b) => a.length - b.length)).toEqual([])
  },
  3_600_000,
)
