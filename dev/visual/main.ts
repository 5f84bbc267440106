import {createQzEditor, type QzEditor} from "../../editor/api"
import {sample} from "./sample"

declare global {
  var visual: QzEditor
  var loadViewers: () => Promise<typeof import("../../editor/visual/viewers")>
}

const parameters = new URLSearchParams(location.search)
globalThis.visual = createQzEditor({
  element: document.querySelector<HTMLElement>("#editor")!,
  content: parameters.get("text") ?? sample,
  theme: parameters.get("theme") ?? "github-light",
})

/** For tests of the viewers alone. */
globalThis.loadViewers = () => import("../../editor/visual/viewers")
