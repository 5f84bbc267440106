import {createQzEditor} from "../../editor/api"
import {sample} from "./sample"

const parameters = new URLSearchParams(location.search)
const element = document.querySelector<HTMLElement>("#editor")!
const editor = createQzEditor({
  element,
  content: parameters.get("text") ?? sample,
  theme: parameters.get("theme") ?? "github-light",
})
Object.assign(window, {editor, view: editor.view})
