// A long note in the visual editor and in the bare framework with its stock Markdown language, and what a
// benchmark asks of the two.

import {history} from "@codemirror/commands"
import {markdown} from "@codemirror/lang-markdown"
import {defaultHighlightStyle, syntaxHighlighting} from "@codemirror/language"
import {drawSelection, EditorView} from "@codemirror/view"
import {type BlockFolding, createQzEditor} from "../../editor/api"

const paragraphs = Number(new URLSearchParams(location.search).get("n") ?? 20_000)
const note = Array.from(
  {length: paragraphs},
  (_, index) =>
    `${index % 500 ? "" : `## Section ${index}\n\n`}Paragraph ${index} with **strong**, *soft* and \`plain\` words.`,
).join("\n\n")

const find = (selector: string) => document.querySelector<HTMLElement>(selector)!
const folded = new Set<string>()
const blockFolding: BlockFolding = {
  isCollapsed: key => folded.has(key),
  setCollapsed: (key, isFolded) => void (isFolded ? folded.add(key) : folded.delete(key)),
}
const ours = createQzEditor({element: find("#ours"), content: note, blockFolding}).view
const bare = new EditorView({
  parent: find("#bare"),
  doc: note,
  extensions: [
    history(),
    drawSelection(),
    EditorView.lineWrapping,
    syntaxHighlighting(defaultHighlightStyle),
    markdown(),
  ],
})
const views = {ours, bare}
export type Side = keyof typeof views

const nextFrame = () => new Promise(requestAnimationFrame)
const nextTask = () => new Promise(resolve => setTimeout(resolve))

/** Types at the caret and answers the milliseconds that each key kept the page busy, layout included. */
async function type(side: Side, text: string) {
  const view = views[side]
  view.focus()
  await nextTask()
  const times: number[] = []
  for (const character of text) {
    const {length} = view.state.doc
    const start = performance.now()
    document.execCommand("insertText", false, character)
    await Promise.resolve()
    view.coordsAtPos(view.state.selection.main.head)
    times.push(performance.now() - start)
    if (view.state.doc.length !== length + 1) throw new Error("The key wasn't typed")
    await nextFrame()
  }
  return times
}

function placeCaret(side: Side, position: number) {
  const view = views[side]
  view.focus()
  view.dispatch({selection: {anchor: position}, effects: EditorView.scrollIntoView(position, {y: "center"})})
}

/** Scrolls from top to bottom; answers how long each frame kept the page busy, and the most lines it held. */
async function scrollThrough(side: Side, steps: number) {
  const {scrollDOM, contentDOM} = views[side]
  const frames: number[] = []
  let mostLines = 0
  scrollDOM.scrollTop = 0
  await nextFrame()
  for (let step = 1; step <= steps; step++) {
    scrollDOM.scrollTop = ((scrollDOM.scrollHeight - scrollDOM.clientHeight) * step) / steps
    await nextFrame()
    const start = performance.now()
    await nextTask()
    frames.push(performance.now() - start)
    mostLines = Math.max(mostLines, contentDOM.querySelectorAll(".cm-line").length)
  }
  return {frames, mostLines}
}

/** Counts the changes in the page while something runs. */
async function countChanges(side: Side, run: () => void) {
  let count = 0
  const observer = new MutationObserver(records => (count += records.length))
  observer.observe(views[side].contentDOM, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  })
  run()
  await nextFrame()
  await nextFrame()
  observer.disconnect()
  return count
}

/** Folds the section whose heading shows, or shows it again. Answers how long that kept the page busy. */
async function toggleSection() {
  const toggle = find("#ours .qz-block-fold-handle")
  const start = performance.now()
  toggle.click()
  await Promise.resolve()
  views.ours.coordsAtPos(views.ours.state.selection.main.head)
  const time = performance.now() - start
  await nextFrame()
  await nextFrame()
  return time
}

const api = {toggleSection, views, type, placeCaret, scrollThrough, countChanges, note}
Object.assign(window, {speed: api})
declare global {
  var speed: typeof api
}
