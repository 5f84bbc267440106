// A note and a source file, with the buttons that an assistant would press.
import {createQzEditor} from "../../editor/api"
import {createQzCodeEditor} from "../../editor/code/editor"

const find = <Type extends Element>(selector: string) => document.querySelector<Type>(selector)!

const parameters = new URLSearchParams(location.search)
const theme = parameters.get("theme") ?? "github-light"
const locale = parameters.get("locale") ?? "en"
document.documentElement.dataset["theme"] = theme

const note = createQzEditor({
  element: find("#note"),
  content: `# Garden

Tomatoes need sun.

They want water, too.

## Tools

| Tool   | Count |
| ------ | ----- |
| Spade  | 1     |
| Bucket | 2     |
| Rake   | 1     |

Put them away in the evening.
`,
  theme,
  preferences: {locale},
})

const code = createQzCodeEditor({
  element: find("#code"),
  fileName: parameters.get("file") ?? "garden.ts",
  content: `interface Plant {
  name: string
  needsSun: boolean
}

export function water(plants: Plant[]) {
  for (const plant of plants) {
    console.log("Watering", plant.name)
  }
}
`,
  theme,
})

const isBlank = (text: string) => !text.trim()

const actions = {
  /** Proposes to replace the first paragraph, delete the second and insert one at the end. */
  proposeForNote() {
    const {documentId, revision, blocks} = note.getDocumentSnapshot()
    const paragraphs = blocks.filter(({type, markdown}) => type === "paragraph" && !isBlank(markdown))
    const [first, second, last] = [paragraphs[0]!.id, paragraphs[1]!.id, blocks.at(-1)!.id]
    return note.reviewChanges(
      {
        documentId,
        baseRevision: revision,
        edits: [
          {type: "replaceBlock", blockId: first, markdown: "Tomatoes need **a lot of** sun."},
          {type: "deleteBlock", blockId: second},
          {type: "insertAfter", blockId: last, markdown: "Good night."},
        ],
      },
      {locale},
    )
  },
  /** Proposes the same for lines of the source file. */
  proposeForCode() {
    const {documentId, revision: baseRevision} = code.getDocumentInfo()
    const range = (from: [number, number], to = from) => {
      const [start, end] = [from, to].map(([line, column]) => ({line, column}))
      return code.readTextRange({baseRevision, start: start!, end: end!}).rangeId
    }
    return code.reviewChanges(
      {
        documentId,
        baseRevision,
        edits: [
          {type: "replaceRange", rangeId: range([3, 3], [3, 20]), text: "light: number"},
          {type: "replaceRange", rangeId: range([8, 1], [9, 1]), text: ""},
          {type: "replaceRange", rangeId: range([9, 4]), text: "\n  return plants.length"},
        ],
      },
      {locale},
    )
  },
  showNoteContext: () => note.setContextSelection(note.getSelection().selectionId),
  showCodeContext: () => code.setContextSelection(code.getSelection().selectionId),
  clearContext() {
    note.setContextSelection()
    code.setContextSelection()
  },
  readNote: () => ({...note.getDocumentInfo(), ...note.listBlocks(), ...note.getDocumentOutline()}),
  searchNote: () => note.searchDocument("the"),
  readCode: () => code.getCapabilities(),
}

for (const [name, action] of Object.entries(actions)) {
  const button = document.createElement("button")
  button.textContent = name
  button.onclick = () => {
    find("pre").textContent = JSON.stringify(action(), undefined, 2) ?? ""
  }
  find("nav").append(button)
}

const tools = {note, code, ...actions}

declare global {
  var assistant: typeof tools
}
globalThis.assistant = tools
