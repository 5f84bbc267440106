import {defaultKeymap, history} from "@codemirror/commands"
import {EditorView, keymap} from "@codemirror/view"
import {keyboardOf} from "../../editor/keyboard"

const keyboard = keyboardOf(document)

/** Two documents of which one shows at a time. */
function addDocument(path: string) {
  const host = document.createElement("div")
  host.dataset.qzDocumentPath = path
  host.hidden = true
  document.querySelector("main")!.append(host)
  const view = new EditorView({parent: host, extensions: [history(), keymap.of(defaultKeymap)]})
  keyboard.serve({view, takeKeyboard: () => view.focus()})
  return {host, view}
}

const documents = {a: addDocument("a"), b: addDocument("b")}

function show(path: keyof typeof documents) {
  for (const [name, {host}] of Object.entries(documents)) host.hidden = name !== path
}

/** Set while it takes long until what the user wants to see again shows. */
let waiting: (() => void)[] | undefined

keyboard.reopen = path => {
  const signal = keyboard.ask(path)
  const open = () => signal.aborted || show(path as keyof typeof documents)
  if (waiting) waiting.push(open)
  else open()
}

const delay = () => {
  waiting = []
}

/** What was waited for comes now. */
const arrive = () => {
  for (const open of waiting ?? []) open()
  waiting = undefined
}
show("a")

const page = {keyboard, documents, show, delay, arrive}
Object.assign(window, {page})
declare global {
  interface Window {
    page: typeof page
  }
}
