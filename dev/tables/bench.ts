// A large table for the benchmark: in the editor, or without a mode in the bare framework with its stock Markdown
// language.
import {defaultKeymap, history} from "@codemirror/commands"
import {markdown, markdownLanguage} from "@codemirror/lang-markdown"
import {defaultHighlightStyle, syntaxHighlighting} from "@codemirror/language"
import {drawSelection, EditorView, keymap} from "@codemirror/view"
import {createQzEditor} from "../../editor/api"
import {nextFrame, placeCaret, typeAtCaret} from "../speed/typing"

const [rows, columns] = [300, 6]
const row = (cells: string[]) => `| ${cells.join(" | ")} |`
const line = (text: (column: number) => string) =>
  row(Array.from({length: columns}, (_, column) => text(column)))
const table = [
  line(column => `Head ${column}`),
  line(() => "---"),
  ...Array.from({length: rows}, (_, number) => line(column => `cell ${number}.${column}`)),
].join("\n")
const text = `# Figures\n\n${table}\n\nEnd.\n`
const target = "cell 150.3"

const element = document.querySelector<HTMLElement>("#editor")!
const isOurs = new URLSearchParams(location.search).has("ours")

const openBare = () =>
  new EditorView({
    parent: element,
    doc: text,
    extensions: [
      history(),
      drawSelection(),
      EditorView.lineWrapping,
      keymap.of(defaultKeymap),
      syntaxHighlighting(defaultHighlightStyle),
      markdown({base: markdownLanguage}),
    ],
  })

const view = isOurs ? createQzEditor({element, content: text, onChangeSet() {}}).view : openBare()

const tools = {
  /** Puts the caret behind the text of a cell in the middle of the table. */
  async start() {
    placeCaret(view, text.indexOf(target) + target.length)
    await nextFrame()
    await nextFrame()
    await this.type(" warm")
  },
  /** Types at the caret, wherever it is, and answers the milliseconds that each key kept the page busy. */
  async type(typed: string) {
    const input = EditorView.findFromDOM(document.activeElement as HTMLElement) ?? view
    if (isOurs && input === view) throw new Error("No cell is open")
    return typeAtCaret(input, typed)
  },
}

globalThis.tableSpeed = tools
declare global {
  var tableSpeed: typeof tools
}
