/*
 * Runs the app's stores and document client in a bare window, with a text field as the editor. A
 * file chosen in the tree becomes the active file, an effect opens it in a new client, and typing
 * goes to that client as edits, whose outcome returns through its change callback. Edits pass a
 * bridge that can delay, lose or refuse them, as a field in the page says. Pinia must be active
 * before the first store is used, and start runs last, when handlers and effects are in place.
 */
import {createPinia, setActivePinia} from "pinia"
import {watchEffect} from "vue"
import {t} from "../../app/i18n"
import {
  DocumentClient,
  fsApi,
  getBridge,
  getPageParameter,
  type PageBridge,
  setDocumentRendererReady,
} from "../../app/services"
import {
  createDocumentsApi,
  documentLifecycle,
  initializeDocumentLifecycle,
} from "../../app/services/documents"
import {
  FileNode,
  useAppStore,
  useEditorPreferencesStore,
  useFileTreeStore,
  useLanguageStore,
  useLayoutStore,
  useRecentOpenStore,
  useWorkspaceStore,
} from "../../app/stores"
import {buildWorkspaceTree, walkNodes} from "../../app/stores/tree"
import {toFilePath} from "../../packages/core"
import * as documents from "../../packages/core/channels/documents"

setActivePinia(createPinia())

const find = <Found extends Element>(selector: string) => document.querySelector<Found>(selector)!
const editor = find<HTMLTextAreaElement>("#text")
const fateField = find<HTMLSelectElement>("#fate")

// ------------------------------------------------------------------------------ answers that go astray

const pause = (longest: number) => new Promise(resolve => setTimeout(resolve, Math.random() * longest))

/**
 * A lost answer and a refusal both throw, but differ in what happened: a lost one was sent and
 * carried out first, a refused one was never sent. The caller can't tell this from the failure
 * alone.
 */
async function sendEdit(fate: string, send: () => Promise<unknown>): Promise<unknown> {
  switch (fate) {
    case "come late":
      await pause(800)
      return send()
    case "are lost":
      await send()
      throw new Error("The answer was lost")
    case "are refused":
      throw new Error("The request was refused")
    case "change at random": {
      const fates = ["arrive", "come late", "are lost", "are refused"]
      // The list lacks "change at random" itself, so this calls itself only once.
      return sendEdit(fates[Math.floor(Math.random() * fates.length)]!, send)
    }
    default:
      return send()
  }
}

const isEdit = (channel: string) => [documents.edit.name, documents.patch.name].includes(channel)
/**
 * Wraps the page's bridge so that only edits and patches meet a fate; other channels go straight
 * through. The remaining methods are bound to the page's bridge, since they would otherwise run
 * with the wrapper as their "this".
 */
const bridge = (): PageBridge => {
  const page = getBridge()
  return {
    ...page,
    // The fate is read at each call, so a new choice in the page holds from the next edit on.
    invoke: (channel, ...args) =>
      isEdit(channel)
        ? sendEdit(fateField.value, () => page.invoke(channel, ...args))
        : page.invoke(channel, ...args),
    send: page.send.bind(page),
    on: page.on.bind(page),
    off: page.off.bind(page),
  }
}
const shakyBridge = bridge()
const api = createDocumentsApi(() => shakyBridge)

// ------------------------------------------------------------------------------ the document

let client: DocumentClient | undefined

/**
 * A failure passed in takes the place of the client's own. Facts that are false or missing drop
 * out before the rest is joined.
 */
function showStatus(failure: unknown = client?.failure) {
  const state = client?.state
  const facts = state
    ? [
        state.path,
        `revision ${state.revision}, ${state.persistedRevision} on disk`,
        state.resourceState,
        client!.dirty && "unsaved",
        client!.conflicted && "in conflict",
        failure && String(failure),
      ]
    : ["No document"]
  find("#status").textContent = facts.filter(Boolean).join(" · ")
}

/**
 * Brings the client's text into the field. Setting a value can move the caret, so the value is set
 * only if it differs, and the selection is put back afterwards. The client is then told which text
 * is on display. Only an explicit false for writable locks the field.
 */
function show() {
  if (!client) return
  const {selectionStart, selectionEnd} = editor
  if (editor.value !== client.text) editor.value = client.text
  editor.setSelectionRange(selectionStart, selectionEnd)
  editor.disabled = client.state.writable === false
  client.setRendered(client.text)
  showStatus()
}

/**
 * The old client gets to finish its edits before it is disposed of; if that fails, the new
 * document opens all the same.
 */
async function openDocument(path: string) {
  await client?.drain().catch(() => {})
  client?.dispose()
  client = new DocumentClient(api)
  await client.open(path)
  // The field takes over the client's text only when a new binding is needed and there is no
  // conflict. In a conflict, what was typed stays in the field and only the status changes.
  client.onChange = () => (client!.needsBinding && !client!.conflicted ? show() : showStatus())
  show()
}

editor.oninput = () => {
  try {
    client?.edit(editor.value)
    showStatus()
  } catch (error) {
    showStatus(error)
  }
}

/**
 * The client is looked up at the click and not when the button is set up, because opening a
 * document replaces it. Without a document, a click does nothing.
 */
const act = (id: string, action: (opened: DocumentClient) => Promise<unknown>) => {
  find<HTMLButtonElement>(id).onclick = async () => {
    if (!client) return
    try {
      await action(client)
      showStatus()
    } catch (error) {
      showStatus(error)
    }
  }
}
act("#save", opened => opened.save(false, true))
act("#overwrite", opened => opened.save(true, true))
act("#retry", opened => opened.retry())
// Discarding can change the client's text, so the field is filled again and not just the status.
act("#discard", async opened => {
  await opened.discard({skipConfirm: true})
  show()
})

documentLifecycle.register({prepare: () => client?.drain(), resume() {}})

// ------------------------------------------------------------------------------ the workspace

const workspace = useWorkspaceStore()
const tree = useFileTreeStore()

// Runs again when the tree data it read changes, and rebuilds the rows. The slice leaves out the
// root and keeps at most 499 rows; nodes of depth 1 get no indent.
watchEffect(() => {
  const root = tree.treeManager?.getRoot()
  const rows = [...walkNodes(root)].slice(1, 500).map(node => {
    const row = document.createElement("li")
    row.textContent = "  ".repeat(node.depth - 1) + (node.isDirectory ? `${node.name}/` : node.name)
    row.className = tree.activeFile?.path === node.path ? "active" : ""
    row.onclick = () => (node.isDirectory ? (node.isOpen = !node.isOpen) : tree.updateOpenedFiles(node))
    return row
  })
  find("#tree").replaceChildren(...rows)
})

/**
 * The effect below can run again for the same file. Remembering the path keeps it from reopening
 * the document then. If no file is active, the last document stays open.
 */
let shownPath: string | undefined
watchEffect(() => {
  const path = tree.activeFile?.path
  if (!path || path === shownPath) return
  shownPath = path
  openDocument(path).catch(showStatus)
})

const folderForm = find<HTMLFormElement>("#folder-form")
const folderField = folderForm.elements.namedItem("folder") as HTMLInputElement
folderForm.onsubmit = event => {
  // Without this, the browser would submit the form and load the page anew, losing the window's
  // state.
  event.preventDefault()
  void workspace.openWorkSpace(folderField.value)
}

async function start() {
  const app = useAppStore()
  await useLayoutStore().initialize()
  await app.init()
  await app.load()
  // The workspace is closed before the app's state is saved, so the save comes after whatever
  // closing changes.
  initializeDocumentLifecycle(
    () => true,
    async reason => {
      await workspace.closeWorkSpace(reason)
      await app.save()
    },
  )
  const file = getPageParameter("open-file")
  // A file named in the address brings its own folder: "/notes/a.md" opens "/notes". Otherwise the
  // first recent folder is taken, and with neither no workspace is opened.
  const folder = file ? file.slice(0, file.lastIndexOf("/")) : useRecentOpenStore().recentDirs[0]
  if (folder) await workspace.openWorkSpace(folder)
  if (file) await tree.updateOpenedFiles(FileNode.file(toFilePath(file)))
  folderField.value = tree.workDir ?? ""
  await setDocumentRendererReady()
  // Set last, so it tells that every step before it succeeded; after a failure it stays unset.
  document.body.dataset.ready = "yes"
}

const tools = {
  tree,
  workspace,
  layout: useLayoutStore(),
  preferences: useEditorPreferencesStore(),
  language: useLanguageStore(),
  app: useAppStore(),
  fsApi,
  buildWorkspaceTree,
  t,
  // A function, because each opened document brings a new client and a stored value would go
  // stale.
  client: () => client,
  /** All paths in the tree, the workspace folder first. */
  paths: () => [...walkNodes(tree.treeManager?.getRoot())].map(node => node.path),
}

/** The window's parts, for tests and for the developer's console. */
export type WindowTools = typeof tools
Object.assign(window, {folivant: tools})

start().catch(showStatus)
