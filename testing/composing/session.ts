// Composes at random places of random notes, as an input method does, and says what a person would complain of.
import type {CDPSession, Page} from "playwright-core"
import type {} from "../../dev/typing/main"
import {nodeAt, outward} from "../../editor/syntax"
import {type Random, randomBy} from "../random"
import {apply, edits, open} from "../writing/edits"
import {complaint} from "../writing/judge"
import {see} from "../writing/seen"
import {richNote} from "./notes"

/** Composes a phrase as its letters are typed; the phrase must be one of `words`. */
export interface Method {
  words: Record<string, string>
  /** Whether it composes also where nothing can be written. */
  isForced?: boolean
  compose(spelled: string, result: string, random: Random): Promise<void>
  /** Whether the page tells of each step. */
  settle(): Promise<void>
}

export const words = {nihao: "你好", women: "我们", shijian: "时间", wenti: "问题", huiyi: "会议"}

export function protocolMethod(input: CDPSession, page: Page): Method {
  return {
    words,
    isForced: true,
    async compose(spelled, result, random) {
      let length = 1 + random.below(2)
      const isAtStart = random.chance(0.15)
      for (; length <= spelled.length; length += 1 + random.below(2)) {
        const text = spelled.slice(0, length)
        const caret = isAtStart ? 0 : length
        await input.send("Input.imeSetComposition", {text, selectionStart: caret, selectionEnd: caret})
        if (random.chance(0.3)) await drawn(page)
      }
      await input.send("Input.insertText", {text: result})
    },
    settle: () => drawn(page),
  }
}

export const drawn = (page: Page) =>
  page.evaluate(() => new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve))))

/** Counts how often the browser begins to compose: the real method loses what it had when it begins anew. */
export const countCompositions = (page: Page) =>
  page.evaluate(() => {
    const count = {begun: 0}
    Object.assign(window, {compositions: count})
    addEventListener("compositionstart", () => count.begun++, true)
  })

const now = (page: Page) =>
  page.evaluate(() => {
    const {view} = window.editor
    const {anchor, head} = view.state.selection.main
    const {activeElement: active} = document
    const selection = getSelection()!
    let before = ""
    let selected = ""
    if (active instanceof HTMLInputElement || active instanceof HTMLTextAreaElement) {
      before = active.value.slice(0, active.selectionStart ?? 0)
      selected = active.value.slice(active.selectionStart ?? 0, active.selectionEnd ?? 0)
    } else if (active && selection.rangeCount && active !== view.contentDOM) {
      const range = selection.getRangeAt(0)
      const left = document.createRange()
      left.selectNodeContents(active)
      if (active.contains(range.startContainer)) left.setEnd(range.startContainer, range.startOffset)
      before = left.toString()
      selected = range.toString()
    }
    return {
      text: view.state.doc.toString(),
      anchor,
      head,
      begun: (window as unknown as {compositions: {begun: number}}).compositions.begun,
      isText: active === view.contentDOM,
      isEditor: active !== document.body && view.dom.contains(active),
      isComposing: window.editor.isComposing,
      active: active ? `${active.tagName.toLowerCase()}.${active.className}` : "",
      before,
      selected,
    }
  })
export type Moment = Awaited<ReturnType<typeof now>>

const stateOf = ({text, anchor, head}: Moment) =>
  apply(open(text), {selection: {anchor, head}, filter: false})

export function marked({text, anchor, head}: Moment) {
  const [from, to] = [Math.min(anchor, head), Math.max(anchor, head)]
  return `${text.slice(0, from)}‸${from < to ? `${text.slice(from, to)}‸` : ""}${text.slice(to)}`
}

const moves = [
  "ArrowUp",
  "ArrowDown",
  "ArrowLeft",
  "ArrowLeft",
  "ArrowRight",
  "ArrowRight",
  "Home",
  "Home",
  "End",
  "End",
  "Control+ArrowLeft",
  "Control+ArrowRight",
]
const selections = [
  "ArrowDown",
  "ArrowUp",
  "ArrowRight",
  "ArrowRight",
  "ArrowLeft",
  "End",
  "Home",
  "Control+ArrowRight",
].map(key => `Shift+${key}`)

/** Where on the screen to click: beside a random letter or drawn thing, or at a line's edge. */
async function clickSomewhere(page: Page, random: Random): Promise<string> {
  const seed = [random.below(1e6), random.below(1e6), random.below(4)] as const
  const point = await page.evaluate(([first, second, kind]) => {
    const content = window.editor.view.contentDOM
    const lines = [...content.querySelectorAll(".cm-line, td, th")].filter(
      line => line.getBoundingClientRect().height > 4,
    )
    if (!lines.length) return
    const line = lines[first % lines.length]!
    line.scrollIntoView({block: "nearest"})
    const box = line.getBoundingClientRect()
    if (kind === 0) return {x: box.right - 3, y: box.bottom - 8, what: "line end"}
    const rects: DOMRect[] = []
    const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT)
    for (let node = texts.nextNode() as Text | null; node; node = texts.nextNode() as Text | null)
      for (let index = 0; index < node.length; index++) {
        const range = document.createRange()
        range.setStart(node, index)
        range.setEnd(node, index + 1)
        const rect = range.getBoundingClientRect()
        if (rect.width > 2) rects.push(rect)
      }
    if (!rects.length) return {x: box.left + 4, y: box.top + box.height / 2, what: "line start"}
    const rect = kind === 1 ? rects[0]! : kind === 2 ? rects.at(-1)! : rects[second % rects.length]!
    const isRight = second % 2 === 1
    return {
      x: isRight ? rect.right - 1 : rect.left + 1,
      y: rect.top + rect.height / 2,
      what: `letter ${isRight ? "right" : "left"}`,
    }
  }, seed)
  if (!point) return "no line"
  await page.mouse.click(point.x, point.y)
  return `click(${Math.round(point.x)},${Math.round(point.y)} ${point.what})`
}

/** A name for the place of a caret, to count by. */
function placeOf(moment: Moment): string {
  if (!moment.isText)
    return /cell|td|th/i.test(moment.active) ? "open table cell" : `input ${moment.active.slice(0, 40)}`
  const state = stateOf(moment)
  const {main} = state.selection
  const kinds: string[] = []
  let isTask = false
  for (const {name} of outward(nodeAt(state, main.head, -1))) {
    if (name === "Task") isTask = true
    if (
      /^(?:Blockquote|ListItem|ATXHeading|SetextHeading|FencedCode|MathBlock|BlockMath|TableCell|Table|FootnoteDefinition|FrontMatter|HTMLBlock|Paragraph)/.test(
        name,
      )
    )
      kinds.push(name.replace(/\d$/, ""))
  }
  const line = state.doc.lineAt(main.head)
  const left = line.text.slice(0, main.head - line.from)
  const right = line.text.slice(main.head - line.from)
  const block = isTask ? "task" : (kinds[0] ?? "blank line")
  const around = kinds.slice(1).filter(kind => /Blockquote|ListItem/.test(kind))[0]
  const edge = !/[\u4e00-\ud7a3]|\)|\]|\$|>|`/.test(left) ? "start" : right.trim() ? "middle" : "end"
  const atom = /(?:\)|\]|\$|>|`|&amp;|\*|:)$/.test(left) || /^(?:!?\[|\$|<|`|&|\*|~|=)/.test(right)
  return `${block}${around ? ` in ${around}` : ""} | ${edge} | ${atom ? "beside a mark" : "beside letters"} | ${main.empty ? "caret" : "selection"}`
}

export interface Outcome {
  seed: number
  how: string
  places: string[]
  faults: string[]
}

/** Differences that count: `changed` says what of the old text is not as it was. */
function judge(before: Moment, after: Moment, result: string): string[] {
  const found: string[] = []
  const count = after.text.split(result).length - 1
  if (count !== 1) return [count ? "composed twice" : "what was composed is lost"]
  if (before.isText) {
    const [from, to] = [Math.min(before.anchor, before.head), Math.max(before.anchor, before.head)]
    const spliced = before.text.slice(0, from) + result + before.text.slice(to)
    const asTyped = edits.type!.run(stateOf(before), result, undefined as never)
    const typed = asTyped.doc.toString()
    if (after.text !== spliced && after.text !== typed) found.push("bytes: another text than typing gives")
    else if (after.text !== typed) found.push("typing: typing gives another text")
    if (after.isText && after.head !== after.text.indexOf(result) + result.length)
      found.push("caret: not behind the phrase")
    const mapped = (moment: Moment): Moment => {
      const text = moment.text.replace(result, "\uac00")
      const at = moment.text.indexOf(result)
      const move = (place: number) =>
        at >= 0 && place > at ? Math.max(at, place - result.length + 1) : place
      return {...moment, text, anchor: move(moment.anchor), head: move(moment.head)}
    }
    const said = complaint({before: stateOf(before), after: stateOf(mapped(after)), typed: "\uac00"})
    // What is composed within a mark that shows makes it text.
    const isInMark =
      after.text === spliced &&
      spliced === typed &&
      !/[\s\u4e00-\ud7a3]/.test(before.text.slice(before.head - 1, before.head))
    if (said && !(isInMark && /^signs show|^. was/.test(said))) found.push(`look: ${said}`)
    return found
  }
  const letters = (text: string) => text.replace(/[^\u4e00-\ud7a3]/g, "")
  const rest = after.text.replace(result, "")
  const isTail = before.active.includes("virtual-tail")
  const gone = letters(before.selected)
  if (letters(rest) !== letters(before.text).replace(gone, "")) found.push("bytes: letters are lost or moved")
  else if (!gone && !before.selected && rest.replace(/[\s\-|]/g, "") !== before.text.replace(/[\s\-|]/g, ""))
    found.push("bytes: signs are lost or moved")
  if (!isTail && after.before !== before.before + result)
    found.push(`caret: had ${JSON.stringify(before.before)}, has ${JSON.stringify(after.before)}`)
  return found
}

export async function session(page: Page, method: Method, seed: number, steps = 5): Promise<Outcome> {
  const random = randomBy(seed)
  const note = richNote(random)
  const outcome: Outcome = {seed, how: "", places: [], faults: []}
  const seen = see(open(note)).filter(({look}) => !/^(?:TableCell|FrontMatter)/.test(look))
  await page.evaluate(
    ([note, anchor]) => {
      window.editor.setContent(note)
      window.editor.view.dispatch({selection: {anchor}})
      window.editor.focus()
    },
    [note, seen.length ? random.pick(seen).position : 0] as const,
  )
  await drawn(page)
  const spellings = Object.keys(method.words)
  for (let step = 0; step < steps; step++) {
    const keys: string[] = []
    if (random.chance(0.4)) keys.push(await clickSomewhere(page, random))
    else if (random.chance(0.5) && seen.length) {
      const {text} = await now(page)
      const places = see(open(text)).filter(({look}) => !/^(?:TableCell|FrontMatter)/.test(look))
      const anchor = random.pick(places).position + random.below(2)
      keys.push(`at ${anchor}`)
      await page.evaluate(anchor => {
        window.editor.view.dispatch({
          selection: {anchor: Math.min(anchor, window.editor.view.state.doc.length)},
          userEvent: "select",
        })
        window.editor.focus()
      }, anchor)
    }
    const pressed = Array.from({length: random.below(3)}, () => random.pick(moves))
    if (random.chance(0.25)) pressed.push(random.pick(selections))
    for (const key of pressed) await page.keyboard.press(key)
    keys.push(...pressed)
    await method.settle()
    const before = await now(page)
    // A real method doesn't compose on what can't be written in; the protocol does so wherever the selection was left.
    const takesNothing = method.isForced && /qz-rendered-block|qz-front-matter-card/.test(before.active)
    if (!before.isEditor || /button|checkbox/.test(before.active) || takesNothing) {
      await page.evaluate(() => window.editor.focus())
      continue
    }
    const spelled = spellings[step % spellings.length]!
    const result = method.words[spelled]!
    outcome.places.push(placeOf(before))
    await method.compose(spelled, result, random)
    await method.settle()
    let after = await now(page)
    for (let tries = 0; after.isComposing && tries < 20; tries++) {
      await method.settle()
      after = await now(page)
    }
    const said: string[] = []
    let worst = after
    const fault = (complaint: string, last = after) => {
      said.push(complaint)
      worst = last
    }
    if (after.isComposing) fault("still composing")
    if (after.begun - before.begun !== 1) fault(`begun ${after.begun - before.begun} times`)
    const found = judge(before, after, result)
    for (const one of found) fault(one)
    await page.keyboard.press("Control+z")
    await method.settle()
    const undone = await now(page)
    if (undone.text !== before.text) fault("undo: leads elsewhere", undone)
    await page.keyboard.press("Control+y")
    await method.settle()
    const redone = await now(page)
    if (redone.text !== after.text) fault("redo: leads elsewhere", redone)
    if (said.length) {
      outcome.faults.push(
        `${seed}.${step} ${said.join(" + ")}\n  ${keys.join(" ")} [${spelled}] in ${before.active.slice(0, 60)}\n${marked(before)}\n=>\n${marked(worst)}`,
      )
      return outcome
    }
  }
  return outcome
}
