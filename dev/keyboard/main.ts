import {defaultKeymap} from "@codemirror/commands"
import {EditorView, keymap} from "@codemirror/view"
import {keyboardOf} from "../../editor/keyboard"

const keyboard = keyboardOf(document)

/** Two documents of which one shows at a time. */
function addDocument(path: string) {
  const host = document.createElement("div")
  host.dataset.qzDocumentPath = path
  host.hidden = true
  document.querySelector("main")!.append(host)
  const view = new EditorView({parent: host, extensions: keymap.of(defaultKeymap)})
  keyboard.serve({view, takeKeyboard: () => view.focus()})
  return {host, view}
}

const documents = {a: addDocument("a"), b: addDocument("b")}

function show(path: keyof typeof documents) {
  for (const [name, {host}] of Object.entries(documents)) host.hidden = name !== path
}

keyboard.reopen = path => {
  keyboard.ask(path)
  show(path as keyof typeof documents)
}
show("a")

const page = {keyboard, documents, show}
Object.assign(window, {page})
declare global {
  interface Window {
    page: typeof page
  }
}
