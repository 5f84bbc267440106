// Enter where it has most to do, in the editor and in the bare framework with its plain newline, for the benchmark.
import {history, insertNewline, undo} from "@codemirror/commands"
import {markdown, markdownLanguage} from "@codemirror/lang-markdown"
import {defaultHighlightStyle, syntaxHighlighting} from "@codemirror/language"
import {EditorView, keymap} from "@codemirror/view"
import {createQzEditor} from "../../editor/api"
import {nextFrame, placeCaret} from "../speed/typing"

const list = Array.from({length: 2000}, (_, index) => `${index + 1}. item ${index + 1} of a long list`).join(
  "\n",
)
const code = Array.from({length: 2600}, (_, index) => `const value${index} = compute(${index})`)
  .join("\n")
  .slice(0, 70_000)

const texts = {
  "the first item of a 2,000-item list": {text: list, caret: list.indexOf("\n")},
  "a code block of 70,000 characters": {
    text: `\`\`\`js\n${code}\n\`\`\`\n`,
    caret: 6 + code.indexOf("\n", 35_000) + 1,
  },
}
type Place = keyof typeof texts

const editor = createQzEditor({element: document.querySelector<HTMLElement>("#ours")!})
const bare = new EditorView({
  parent: document.querySelector("#bare")!,
  extensions: [
    history(),
    EditorView.lineWrapping,
    keymap.of([{key: "Enter", run: insertNewline}]),
    syntaxHighlighting(defaultHighlightStyle),
    markdown({base: markdownLanguage, addKeymap: false}),
  ],
})
const views = {ours: editor.view, bare}

/** Milliseconds for which the page is busy with the key, layout included. */
async function pressEnter(view: EditorView) {
  const start = performance.now()
  view.contentDOM.dispatchEvent(
    new KeyboardEvent("keydown", {key: "Enter", code: "Enter", keyCode: 13, bubbles: true, cancelable: true}),
  )
  await Promise.resolve()
  view.coordsAtPos(view.state.selection.main.head)
  return performance.now() - start
}

const tools = {
  places: Object.keys(texts) as Place[],
  /** Presses Enter in both in turn, always in the same text, so that a busy machine slows both alike. */
  async measure(place: Place, rounds: number) {
    const {text, caret} = texts[place]
    editor.setContent(text)
    bare.dispatch({changes: {from: 0, to: bare.state.doc.length, insert: text}})
    const times = {ours: [] as number[], bare: [] as number[]}
    for (let round = -3; round < rounds; round++)
      for (const side of ["bare", "ours"] as const) {
        const view = views[side]
        placeCaret(view, caret)
        // The parser works on between the keys, as it does when somebody writes.
        for (let frame = 0; frame < 10; frame++) await nextFrame()
        const time = await pressEnter(view)
        if (round >= 0) times[side].push(time)
        if (view.state.doc.length <= text.length) throw new Error(`Enter did nothing in ${place}`)
        undo(view)
      }
    return times
  },
}

globalThis.enterSpeed = tools
declare global {
  var enterSpeed: typeof tools
}
