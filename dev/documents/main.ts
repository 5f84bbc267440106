// One document as plain text, without a workbench around it. Questions are asked by the host.
import {
  DocumentClient,
  documentLifecycle,
  documentsApi,
  getPageParameter,
  initializeDocumentLifecycle,
  setDocumentRendererReady,
  windowApi,
} from "../../app/services"

const text = document.querySelector("textarea")!
const status = document.querySelector("#status")!
const client = new DocumentClient(documentsApi)

function show(failure?: unknown) {
  const {revision, persistedRevision, resourceState, frozen} = client.state
  const isSaved = revision === persistedRevision && !client.dirty
  const facts = [isSaved ? "saved" : "unsaved", resourceState, frozen && "frozen", failure]
  status.textContent = facts.filter(Boolean).join(", ")
  if (client.needsBinding && !client.conflicted) {
    text.value = client.text
    client.setRendered(client.text)
  }
}

const act = (id: string, action: () => unknown) => {
  document.querySelector<HTMLButtonElement>(id)!.onclick = async () => {
    try {
      await action()
      show()
    } catch (error) {
      show(error)
    }
  }
}

text.oninput = () => {
  try {
    client.edit(text.value)
    show()
  } catch (error) {
    show(error)
  }
}
act("#save", () => client.save())
act("#overwrite", () => client.save(true))
act("#window", () => windowApi.newWindow({openFile: client.state.path}))

const lastPath = `documents:${getPageParameter("window-id")}`
const path = getPageParameter("open-file") || localStorage.getItem(lastPath)
if (path) {
  localStorage.setItem(lastPath, path)
  text.value = await client.open(path)
  client.setRendered(text.value)
  client.onChange = () => show()
  documentLifecycle.register({prepare: () => client.drain(), resume: () => show()})
  show()
}
initializeDocumentLifecycle(() => false)
await setDocumentRendererReady()
document.body.dataset.ready = "yes"
