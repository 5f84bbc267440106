import {createQzEditor, type QzEditor} from "../../editor/api"
import {sample} from "./sample"

declare global {
  var visual: QzEditor
}

const parameters = new URLSearchParams(location.search)
globalThis.visual = createQzEditor({
  element: document.querySelector<HTMLElement>("#editor")!,
  content: parameters.get("text") ?? sample,
  theme: parameters.get("theme") ?? "github-light",
})
