// A long note in the editor and in the bare framework with its stock Markdown language, for the benchmark.
import {defaultKeymap, history} from "@codemirror/commands"
import {markdown, markdownLanguage} from "@codemirror/lang-markdown"
import {defaultHighlightStyle, syntaxHighlighting} from "@codemirror/language"
import {drawSelection, EditorView, keymap} from "@codemirror/view"
import {createQzEditor, type EditorMode} from "../../editor/api"
import {placeCaret, typeAtCaret} from "../speed/typing"

const section = (number: number) => `## Section ${number}

A paragraph with **strong** words, *soft* ones, some \`code\`, a [link](notes/page-${number}.md) and plain text that
goes on for a while, as text in notes does, until it ends.

- one thing
- another thing
  - and a part of it
- [ ] something to do

> Quoted words, ${number} of them.

\`\`\`
code ${number}
\`\`\`

| a | b |
| - | - |
| 1 | ${number} |

`

function createNote(length: number) {
  const sections: string[] = []
  for (let total = 0; total < length; total += sections.at(-1)!.length)
    sections.push(section(sections.length))
  return sections.join("")
}

/** How long the page was busy with each message to and from the block index, in milliseconds. */
const indexTimes: number[] = []

function timed<T>(work: () => T): T {
  const start = performance.now()
  try {
    return work()
  } finally {
    indexTimes.push(performance.now() - start)
  }
}

window.Worker = class extends Worker {
  override postMessage(message: unknown) {
    timed(() => super.postMessage(message))
  }

  override set onmessage(listener: (event: MessageEvent) => void) {
    super.onmessage = event => timed(() => listener(event))
  }
}

const parameters = new URLSearchParams(location.search)
const note = createNote(Number(parameters.get("megabytes") ?? 1) * 1e6)
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!

const editor = createQzEditor({
  element: find("#ours"),
  content: note,
  mode: (parameters.get("mode") ?? "visual") as EditorMode,
  onChangeSet() {},
})
const views = {
  ours: editor.view,
  bare: new EditorView({
    parent: find("#bare"),
    doc: note,
    extensions: [
      history(),
      drawSelection(),
      EditorView.lineWrapping,
      keymap.of(defaultKeymap),
      syntaxHighlighting(defaultHighlightStyle),
      markdown({base: markdownLanguage}),
    ],
  }),
}
const middle = note.indexOf("goes on", note.length / 2) + "goes on".length

const tools = {
  /** Types into the middle of both in turn, so that a busy machine slows both alike. */
  async type(text: string) {
    const times = {ours: [] as number[], bare: [] as number[]}
    const sides = ["bare", "ours"] as const
    for (const side of sides) {
      placeCaret(views[side], middle)
      await typeAtCaret(views[side], " and warms up")
    }
    for (const word of text.split(/(?<= )/))
      for (const side of sides) times[side].push(...(await typeAtCaret(views[side], word)))
    return times
  },
  /** Resolves with the times of all index messages once the index of the present text is there. */
  async indexed() {
    while (!editor.visualDocument(editor.view.state)) await new Promise(resolve => setTimeout(resolve, 50))
    return indexTimes
  },
}

globalThis.editorSpeed = tools
declare global {
  var editorSpeed: typeof tools
}
