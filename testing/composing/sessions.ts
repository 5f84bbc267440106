import type {Page} from "playwright-core"
import {type Random, randomBy} from "../random"
import {open} from "../writing/edits"
import {richNote} from "../writing/rich-notes"
import {see} from "../writing/seen"
import {complaints} from "./judge"
import {type Method, phrases, type Spelling} from "./methods"
import {clickSomewhere, type Moment, marked, now} from "./moment"

const moves = [
  "ArrowUp",
  "ArrowDown",
  "ArrowLeft",
  "ArrowRight",
  "Home",
  "End",
  "Control+ArrowLeft",
  "Control+ArrowRight",
]
const selections = [
  ...["ArrowDown", "ArrowUp", "ArrowRight", "ArrowLeft", "End", "Home", "Home"].map(key => `Shift+${key}`),
  "Control+Shift+ArrowRight",
  "Control+a",
]

const places = (text: string) => see(open(text)).filter(({look}) => !/^(?:TableCell|FrontMatter)/.test(look))

const select = (page: Page, anchor: number, head = anchor) =>
  page.evaluate(
    ([anchor, head]) => {
      const {view} = window.editor
      const end = view.state.doc.length
      view.dispatch({
        selection: {anchor: Math.min(anchor, end), head: Math.min(head, end)},
        userEvent: "select",
      })
      window.editor.focus()
    },
    [anchor, head] as const,
  )

/** Goes anywhere, as a person does: with the pointer, or with keys from where the caret is. Answers how. */
async function goSomewhere(page: Page, random: Random): Promise<string> {
  const steps: string[] = []
  const way = random.below(10)
  if (way < 4) steps.push(await clickSomewhere(page, random))
  else if (way < 7) {
    const seen = places((await now(page)).text)
    const anchor = seen.length ? random.pick(seen).position + random.below(2) : 0
    steps.push(`at ${anchor}`)
    await select(page, anchor)
  }
  const keys = Array.from({length: random.below(3)}, () => random.pick(moves))
  if (random.chance(0.25)) keys.push(random.pick(selections))
  for (const key of keys) await page.keyboard.press(key)
  return [...steps, ...keys].join(" ")
}

async function press(page: Page, key: string) {
  await page.keyboard.press(key)
  return now(page)
}

/** What comes of the phrase when it is typed at once, or of the selection when it is deleted. */
async function type(page: Page, {anchor, head}: Moment, phrase: string) {
  await select(page, anchor, head)
  if (phrase) await page.keyboard.insertText(phrase)
  else if (anchor !== head) await page.keyboard.press("Delete")
  return now(page)
}

/** What comes of the phrase when it is typed where a drawn block has the keyboard. */
async function typeAtBlock(page: Page, phrase: string) {
  // Only a real key leads the way, and the phrase has none.
  const letter = await press(page, "x")
  const {text, head} = letter
  const caret = head - 1 + phrase.length
  return {...letter, text: text.slice(0, head - 1) + phrase + text.slice(head), anchor: caret, head: caret}
}

/** Composes at some places of a random note, up to the first phrase that a person would complain of. */
export async function session({page, compose}: Method, seed: number): Promise<string | undefined> {
  const random = randomBy(seed)
  const note = richNote(random)
  await page.evaluate(note => window.editor.setContent(note), note)
  await select(page, places(note)[0]?.position ?? 0)
  for (const spelling of Object.keys(phrases) as Spelling[]) {
    const way = await goSomewhere(page, random)
    const before = await now(page)
    // Buttons and boxes have the keyboard, but take no text.
    if (!before.isInEditor || !/cm-content|input|rendered-block/.test(before.active)) {
      await select(page, before.head)
      continue
    }
    const isBlock = before.active.includes("rendered-block")
    const element = await page.evaluateHandle(() => document.activeElement as HTMLElement)
    const phrase = await compose(spelling, random)
    // Below the note's last block, text stays for a while where it was composed.
    const isOver = page.waitForFunction(() => !window.editor.isComposing, undefined, {timeout: 5_000})
    await isOver.catch(() => {})
    const after = await now(page)
    const hasChanged = after.text !== before.text
    const undone = hasChanged ? await press(page, "Control+z") : after
    const redone = hasChanged ? await press(page, "Control+y") : after
    let typed: Moment | undefined
    if (before.isText || isBlock) {
      if (hasChanged) await press(page, "Control+z")
      if (before.isText) typed = await type(page, before, phrase)
      else {
        await element.evaluate(element => element.focus())
        typed = phrase ? await typeAtBlock(page, phrase) : await now(page)
      }
    }
    const said = complaints(before, after, phrase, typed)
    if (undone.text !== before.text) said.push("undo leads elsewhere")
    if (redone.text !== after.text) said.push("redo leads elsewhere")
    if (!said.length) continue
    const texts = [before, after, typed].map(moment => moment && marked(moment))
    return `${seed} ${way} [${spelling}]: ${said.join(", ")}\n${texts.join("\n=>\n")}`
  }
}
