// A long source file in the application's view of code, with all that a key sets off there but the host, and in the bare
// framework with the same grammar and gutters.
import {defaultKeymap, history, historyKeymap} from "@codemirror/commands"
import {
  bracketMatching,
  defaultHighlightStyle,
  foldGutter,
  LanguageDescription,
  syntaxHighlighting,
} from "@codemirror/language"
import {languages} from "@codemirror/language-data"
import {EditorState, Text} from "@codemirror/state"
import {drawSelection, EditorView, highlightActiveLine, keymap, lineNumbers} from "@codemirror/view"
import {createPinia} from "pinia"
import {createApp, h, reactive} from "vue"
import ElementsRoot from "../../app/elements/ElementsRoot.vue"
import {FileNode, useEditorPreferencesStore, useFileTreeStore} from "../../app/stores"
import CodeDocumentWorkspace from "../../app/views/code/CodeDocumentWorkspace.vue"
import {type DocumentState, toFilePath} from "../../packages/core"
import {nextFrame, placeCaret, typeAtCaret} from "../speed/typing"

const unit = (number: number) => `/** Unit ${number}. */
export function name${number}(a: number, b = "text") {
  if (a > ${number}) {
    return b.repeat(a)
  }
  return [a, b, ${number}]
}

`
const megabytes = 5
const source = Array.from({length: (megabytes * 1e6) / unit(10_000).length}, (_, number) =>
  unit(number),
).join("")

/** A host that takes everything at once. */
const state = (path: string): DocumentState => ({
  documentId: path,
  path: toFilePath(path),
  pathEpoch: 0,
  revision: 0,
  persistedRevision: 0,
  content: path.startsWith("/long") ? source : "a = 1",
  resourceState: "present",
  writerId: 1,
  leaseEpoch: 0,
  frozen: false,
  writable: true,
})
const answers: Record<string, (...args: never[]) => unknown> = {
  "files/stat": () => ({size: source.length}),
  "documents/open": state,
  "documents/list": () => [],
  "documents/save": (documentId: string) => ({status: "unchanged", snapshot: state(documentId)}),
  "documents/patch": ({documentId, baseRevision}: {documentId: string; baseRevision: number}) => {
    const {content: _, ...facts} = state(documentId)
    return {...facts, revision: baseRevision + 1}
  },
}
const bridge = {
  invoke: async (channel: string, ...args: never[]) => answers[channel]?.(...args),
  send() {},
  on: () => "",
  off() {},
  getParam: () => null,
}
Object.assign(globalThis, {desktopBridge: bridge})

/** Stands in front before and after. */
const other = FileNode.file(toFilePath("/short.ts"))
const shown = reactive<{file: FileNode}>({file: other})
const page = () => h(ElementsRoot, () => h(CodeDocumentWorkspace, {file: shown.file}))
const app = createApp({render: page}).use(createPinia())
const preferences = useEditorPreferencesStore()
Object.assign(preferences, {autoSave: false, minimap: true, documentLoadTimeoutSeconds: 120})
app.mount("#ours")

const description = LanguageDescription.matchFilename(languages, "a.ts")!
const grammar = await description.load()
const createBareState = () =>
  EditorState.create({
    doc: Text.of(source.split("\n")),
    extensions: [
      lineNumbers(),
      foldGutter(),
      history(),
      drawSelection(),
      bracketMatching(),
      highlightActiveLine(),
      syntaxHighlighting(defaultHighlightStyle),
      keymap.of([...defaultKeymap, ...historyKeymap]),
      grammar,
    ],
  })
const bareElement = document.querySelector("#bare")!
let bare: EditorView | undefined

const viewOf = (path: string) => () => {
  const content = document.querySelector<HTMLElement>(`#ours [data-qz-document-path="${path}"] .cm-content`)
  return content && EditorView.findFromDOM(content)
}

/** Until the first lines stand on the page. */
async function opened(find: () => EditorView | undefined | null): Promise<EditorView> {
  for (;;) {
    const view = find()
    if (view?.contentDOM.querySelector(".cm-line")?.getBoundingClientRect().height) return view
    await new Promise(resolve => setTimeout(resolve))
  }
}

const opening = {
  ours() {
    const file = FileNode.file(toFilePath(`/long-${crypto.randomUUID()}.ts`))
    useFileTreeStore().opendFiles = [other, file]
    shown.file = file
    return opened(viewOf(file.path))
  },
  bare() {
    bare = new EditorView({parent: bareElement, state: createBareState()})
    return opened(() => bare)
  },
}
const closing = {
  ours() {
    shown.file = other
    useFileTreeStore().opendFiles = [other]
  },
  bare() {
    bare?.destroy()
  },
}
const sides = ["bare", "ours"] as const

const tools = {
  /** Opens the file on both sides in turn, and answers the milliseconds that each took. */
  async open(rounds: number) {
    const times = {ours: [] as number[], bare: [] as number[]}
    for (let round = -2; round < rounds; round++)
      for (const side of sides) {
        const start = performance.now()
        await opening[side]()
        if (round >= 0) times[side].push(performance.now() - start)
        closing[side]()
        for (let frame = 0; frame < 20; frame++) await nextFrame()
      }
    return times
  },
  /** Types words in the middle of the file on both sides in turn. */
  async type(words: string[]) {
    const times = {ours: [] as number[], bare: [] as number[]}
    const views = {ours: await opening.ours(), bare: await opening.bare()}
    const place = source.indexOf("\n", source.length / 100) + 1
    for (const side of sides) placeCaret(views[side], place)
    await new Promise(resolve => setTimeout(resolve, 3000))
    for (const word of words)
      for (const side of sides) times[side].push(...(await typeAtCaret(views[side], word)))
    for (const side of sides) closing[side]()
    return times
  },
}

globalThis.codeSpeed = tools
declare global {
  var codeSpeed: typeof tools
}
