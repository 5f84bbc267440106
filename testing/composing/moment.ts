import type {Page} from "playwright-core"
import type {} from "../../dev/typing/main"
import type {Random} from "../random"

/** Counts how often the browser begins to compose: a real method loses what it had when it begins anew. */
export const countCompositions = (page: Page) =>
  page.evaluate(() => {
    const count = {begun: 0}
    Object.assign(window, {compositions: count})
    const begin = () => count.begun++
    addEventListener("compositionstart", begin, true)
    // An element that only takes typed text has events of its own.
    addEventListener("focusin", ({target}) =>
      (target as HTMLElement).editContext?.addEventListener("compositionstart", begin),
    )
  })

/** What is written where, and who has the keyboard, once the page has drawn what follows from the last key. */
export const now = (page: Page) =>
  page.evaluate(async () => {
    await new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve)))
    const {view, isComposing} = window.editor
    const {anchor, head} = view.state.selection.main
    const {activeElement: active} = document
    const selection = getSelection()!
    /** What stands before the caret of an input, and what is selected there. */
    let before = ""
    let selected = ""
    if (active instanceof HTMLInputElement || active instanceof HTMLTextAreaElement) {
      const {value, selectionStart, selectionEnd} = active
      before = value.slice(0, selectionStart ?? 0)
      selected = value.slice(selectionStart ?? 0, selectionEnd ?? 0)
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
      isComposing,
      /** Whether the note's own text has the keyboard, and not an input within it. */
      isText: active === view.contentDOM,
      isInEditor: active !== document.body && view.dom.contains(active),
      active: active?.className ?? "",
      before,
      selected,
    }
  })
export type Moment = Awaited<ReturnType<typeof now>>

/** The text with the caret or the ends of the selection in it. */
export function marked({text, anchor, head}: Moment) {
  const [from, to] = [Math.min(anchor, head), Math.max(anchor, head)]
  return `${text.slice(0, from)}‸${from < to ? `${text.slice(from, to)}‸` : ""}${text.slice(to)}`
}

/** Clicks beside a random letter, or at the end of a line. Answers where that was. */
export async function clickSomewhere(page: Page, random: Random): Promise<string> {
  const choice = {line: random.below(1e6), letter: random.below(1e6), isEnd: random.chance(0.25)}
  const point = await page.evaluate(({line, letter, isEnd}) => {
    const {contentDOM} = window.editor.view
    const lines = [...contentDOM.querySelectorAll(".cm-line, td, th")].filter(
      ({clientHeight}) => clientHeight > 4,
    )
    const element = lines[line % lines.length]
    if (!element) return
    element.scrollIntoView({block: "nearest"})
    const {left, right, top, bottom, height} = element.getBoundingClientRect()
    if (isEnd) return {x: right - 3, y: bottom - 8}
    const letters: DOMRect[] = []
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    for (let node = texts.nextNode() as Text | null; node; node = texts.nextNode() as Text | null)
      for (let index = 0; index < node.length; index++) {
        const range = document.createRange()
        range.setStart(node, index)
        range.setEnd(node, index + 1)
        const rect = range.getBoundingClientRect()
        if (rect.width > 2) letters.push(rect)
      }
    const rect = letters[letter % letters.length]
    if (!rect) return {x: left + 4, y: top + height / 2}
    return {x: letter % 2 ? rect.right - 1 : rect.left + 1, y: rect.top + rect.height / 2}
  }, choice)
  if (!point) return "no line"
  await page.mouse.click(point.x, point.y)
  return `click(${Math.round(point.x)},${Math.round(point.y)})`
}
