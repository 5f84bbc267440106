// A long note for the benchmark: in the editor, or without a mode in the bare framework with its stock Markdown
// language.
import {defaultKeymap, history} from "@codemirror/commands"
import {markdown, markdownLanguage} from "@codemirror/lang-markdown"
import {defaultHighlightStyle, forceParsing, syntaxHighlighting} from "@codemirror/language"
import {drawSelection, EditorView, keymap} from "@codemirror/view"
import {createQzEditor, type EditorMode} from "../../editor/api"
import {createLongNote} from "../speed/long-note"
import {placeCaret, typeAtCaret} from "../speed/typing"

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
const note = createLongNote(Number(parameters.get("megabytes") ?? 1) * 1e6)
const middle = note.indexOf("goes on", note.length / 2) + "goes on".length
const element = document.querySelector<HTMLElement>("#editor")!

/** The bare framework, as soon as it is an editor. */
const openBare = () =>
  new EditorView({
    parent: element,
    doc: note,
    extensions: [
      history(),
      drawSelection(),
      EditorView.lineWrapping,
      keymap.of(defaultKeymap),
      syntaxHighlighting(defaultHighlightStyle),
      markdown({base: markdownLanguage}),
    ],
  })

const mode = parameters.get("mode") as EditorMode | null
const editor = mode && createQzEditor({element, content: note, mode, onChangeSet() {}})
const view = editor ? editor.view : openBare()

const tools = {
  /** Puts the caret into the middle of the note and parses the text before it. */
  async start() {
    placeCaret(view, middle)
    forceParsing(view, middle, 60_000)
    await typeAtCaret(view, " and warms up")
  },
  type: (text: string) => typeAtCaret(view, text),
  /** Resolves with the times of all index messages once the index of the present text is there. */
  async indexed() {
    while (!editor?.visualDocument(editor.view.state)) await new Promise(resolve => setTimeout(resolve, 50))
    return indexTimes
  },
}

globalThis.editorSpeed = tools
declare global {
  var editorSpeed: typeof tools
}
