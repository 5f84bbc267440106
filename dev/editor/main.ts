/*
 * Runs one editor over two sample documents and checks that a copy patched only from the reported
 * change sets equals the editor's own text. Edits reach `onChangeSet`, which updates the entry of
 * `copies` for the current document, while a timer notices a new editor state and redraws the
 * panels. Swapping saves the state of the document being left, flips `current` and binds again, so
 * `binding()` has to be called after `current` has changed.
 */
import {syntaxTree} from "@codemirror/language"
import type {SyntaxNode} from "@lezer/common"
import {
  createQzEditor,
  type DocumentBinding,
  type EditorSnapshot,
  jumpToQzEditorOutline,
  moveQzEditorCursorToEnd,
  subscribeQzEditorOutline,
} from "../../editor/api"
import {caretRect} from "../../editor/visual/navigation/caret-rect"
import {scrollRectIntoView} from "../../editor/visual/navigation/scroll-into-view"
import {applyDocumentChanges} from "../../packages/core/documents"

const texts = [
  "# Mixed line breaks\r\n\r\nCR LF, the usual kind.\r\nThen LF,\nthen CR\rand CR LF.\r\n\r\n- one\r\n- two\r\n\r\n```js\r\nlet a = 1\r\n```\r\n",
  "# Another note\n\n$$\nx^2\n$$\n\n> quoted\n\n| a | b |\n| - | - |\n| 1 | 2 |\n\n![picture](a.png)\n",
]

const find = <Type extends HTMLElement>(selector: string) => document.querySelector<Type>(selector)!
/**
 * Names each line break by its kind and then breaks with a plain LF, so "a\r\nb" shows as "a ‹CR
 * LF›" with "b" below. The pattern takes `\r\n` together where it can, which keeps a CR LF pair
 * from counting as two breaks.
 */
const visible = (text: string) =>
  text.replace(/\r\n?|\n/g, lineBreak => ` ‹${{"\r\n": "CR LF", "\r": "CR", "\n": "LF"}[lineBreak]}›\n`)

/** What a program elsewhere would have that only hears of the changes. */
let copies = [...texts]
let current = 0
const snapshots: EditorSnapshot[] = []

const binding = (): DocumentBinding => ({
  documentId: `note-${current}`,
  state: snapshots[current],
  content: copies[current],
  onChangeSet(changes, notice) {
    copies = copies.with(current, applyDocumentChanges(copies[current]!, changes))
    find("#changes").textContent = `${notice.version}: ${JSON.stringify(changes)}`
  },
})

const editor = createQzEditor({element: find("#editor")})
editor.bindDocument(binding())

function nodePath() {
  // Side -1 prefers nodes that end at the caret. The walk goes from the innermost node up, so each
  // name is put in front and the outermost comes first.
  const names: string[] = []
  const {head} = editor.view.state.selection.main
  for (
    let node: SyntaxNode | null = syntaxTree(editor.view.state).resolveInner(head, -1);
    node;
    node = node.parent
  )
    names.unshift(node.name)
  return `${head}: ${names.join(" › ")}`
}

async function show() {
  const content = await editor.getContent()
  find("#node").textContent = nodePath()
  find("#rebuilt").textContent = visible(copies[current]!)
  find("#verdict").textContent = copies[current] === content ? "✓ equal" : "✗ different"
  const blocks = editor.visualDocument(editor.view.state)?.blocks ?? []
  find("#blocks").replaceChildren(
    ...blocks.map(({type, from, to}) => {
      const item = document.createElement("li")
      item.textContent = `${type} ${from}–${to}`
      return item
    }),
  )
}

let shown: unknown
setInterval(() => {
  // States are immutable and replaced on update, so the same object means that there is nothing to
  // redraw.
  if (shown === editor.view.state) return
  shown = editor.view.state
  show()
}, 200)

for (const button of document.querySelectorAll<HTMLElement>("[data-mode]"))
  button.onclick = () => editor.setMode(button.dataset.mode as "visual" | "source")
find<HTMLInputElement>("#read-only").onchange = event =>
  editor.setReadOnly((event.target as HTMLInputElement).checked)
find<HTMLInputElement>("#dark").onchange = event =>
  editor.setTheme((event.target as HTMLInputElement).checked ? "github-dark" : "github-light")
find("#swap").onclick = () => {
  snapshots[current] = editor.saveState()
  current = 1 - current
  editor.bindDocument(binding())
}

/** For tests and the console. */
const tools = {
  editor,
  copy: () => copies[current]!,
  subscribeQzEditorOutline,
  jumpToQzEditorOutline,
  moveQzEditorCursorToEnd,
  caretRect,
  scrollRectIntoView,
  openText(text: string) {
    copies = copies.with(current, text)
    // Otherwise the binding would pair the new text with the state saved for the earlier one.
    delete snapshots[current]
    editor.bindDocument(binding())
  },
}
Object.assign(window, tools)

declare global {
  interface Window extends Readonly<typeof tools> {}
}
