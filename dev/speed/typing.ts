import {EditorView} from "@codemirror/view"

export const nextFrame = () => new Promise(requestAnimationFrame)
const nextTask = () => new Promise(resolve => setTimeout(resolve))

export function placeCaret(view: EditorView, position: number) {
  view.focus()
  view.dispatch({selection: {anchor: position}, effects: EditorView.scrollIntoView(position, {y: "center"})})
}

/** Types at the caret and answers the milliseconds that each key kept the page busy, layout included. */
export async function typeAtCaret(view: EditorView, text: string): Promise<number[]> {
  view.focus()
  await nextTask()
  const times: number[] = []
  for (const character of text) {
    const start = performance.now()
    document.execCommand("insertText", false, character)
    await Promise.resolve()
    view.coordsAtPos(view.state.selection.main.head)
    times.push(performance.now() - start)
    await nextFrame()
  }
  return times
}
