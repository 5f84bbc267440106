// An editor with all that its menus offer, beside the small elements that they are made of.
import {completionStatus as status} from "@codemirror/autocomplete"
import {forceParsing} from "@codemirror/language"
import {createQzEditor} from "../../editor/api"
import {loadElement, MENU_ICONS} from "../../editor/elements"

const find = <Type extends Element>(selector: string) => document.querySelector<Type>(selector)!

const parameters = new URLSearchParams(location.search)
const locale = parameters.get("locale") ?? "en"

/** What the application would do; tests put their own in its place. */
const host = {
  pickFile: async (): Promise<{title: string; href: string; content?: string}> => ({
    title: "my (old) notes.md",
    href: "my%20(old)%20notes.md",
    content: "# Old",
  }),
  storeImage: async ({name}: File) => ({src: `pictures/${name}`}),
  findFiles: async (names: string[]) => names,
  linkFiles: async (files: File[]) => files.map(({name}) => `[${name}](${name})`).join(" "),
}

const files: Record<string, string> = {
  "notes.md": "# Guide\n\n## Setup\n\nFirst steps ^first\n\n## Setup\n",
  "my (old) notes.md": "# Old",
  "C# notes.md": "# Sharp",
}
const opened: string[] = []

const editor = createQzEditor({
  element: find<HTMLElement>("#editor"),
  content: "# Title\n\nSome text\n",
  theme: parameters.get("theme") ?? "github-light",
  preferences: {locale, selectionMenu: true},
  referenceOptions: {
    // Matches names without regard to case. With `syntax` set, names with "#" are left out and the
    // name itself is the link; otherwise the link is encoded, so "C# notes.md" becomes
    // "C%23%20notes.md" and its "#" can't be taken for the start of a heading.
    onSuggestReferenceFiles: async (query, _signal, syntax) =>
      (await host.findFiles(Object.keys(files)))
        .filter(name => name.toLowerCase().includes(query.toLowerCase()) && !(syntax && name.includes("#")))
        .map(name => ({name, path: name, href: syntax ? name : encodeURIComponent(name)})),
    onReadReference: async target => {
      // Cuts at the first "#" before decoding, so that an encoded one stays in the name:
      // "C%23%20notes.md#x" reads "C# notes.md". A missing ".md" is added, so "notes" finds
      // "notes.md", and an unknown name gives null.
      const title = decodeURIComponent(target.split("#")[0]!)
      const name = title.endsWith(".md") ? title : `${title}.md`
      return name in files ? {title: name, kind: "markdown", href: name, content: files[name]} : null
    },
    // Looks `pickFile` up in `host` at the time of the call, so a function put there later is the
    // one that runs.
    onPickReferenceFile: () => host.pickFile(),
    onOpenReference: target => opened.push(target),
  },
  onInsertImage: file => host.storeImage(file),
  onInsertFileLinks: files => host.linkFiles(files),
})

for (const svg of Object.values(MENU_ICONS)) {
  const icon = document.createElement("vk-svg")
  Object.assign(icon, {svg, width: 22, height: 22})
  find("#icons").append(icon)
}

const loading = Promise.all([
  loadElement("vk-suggest-input"),
  loadElement("vk-table-sizer"),
  loadElement("vk-tooltip"),
])

/** Shows a text with the caret at "|", or the text between two of them selected. */
function setMarkedText(marked: string) {
  // For "a|b|c", `before` is "a" and `rest` is "b" and "c": the text becomes "abc" with 1 to 2
  // selected. "a|bc" only puts the caret at 1, and without a bar it goes to the end. All bars are
  // removed, so the text itself can't contain one.
  const [before = "", ...rest] = marked.split("|")
  editor.setContent(before + rest.join(""))
  const anchor = before.length
  editor.view.dispatch({selection: {anchor, head: anchor + (rest.length > 1 ? rest[0]!.length : 0)}})
  // Gives the parser up to 30 seconds to reach the end, so that the syntax tree doesn't stop
  // halfway through a long text.
  forceParsing(editor.view, editor.view.state.doc.length, 30_000)
  editor.focus()
}

/**
 * Writes the notation that `setMarkedText` reads, with one bar for a caret and two around a
 * selection. It doesn't tell at which end of the selection the head is.
 */
function markedText() {
  const {doc, selection} = editor.view.state
  const {from, to, empty} = selection.main
  const text = doc.toString()
  return `${text.slice(0, from)}|${empty ? "" : `${text.slice(from, to)}|`}${text.slice(to)}`
}

/** Whether completions are shown ("active") or looked for ("pending"). */
const completionStatus = () => status(editor.view.state)

/** Whether the language of the code at the caret is loaded. */
const hasLanguage = () => {
  const {state} = editor.view
  return state
    .languageDataAt<{line?: string}>("commentTokens", state.selection.main.head)
    .some(({line}) => line)
}

const tools = {editor, host, opened, hasLanguage, completionStatus, loading, setMarkedText, markedText}
Object.assign(window, tools)

declare global {
  interface Window extends Readonly<typeof tools> {}
}
