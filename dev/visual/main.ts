/*
 * Opens the visual editor on a text and theme from the page's address, or on the sample. Folded
 * blocks are kept in a global set outside the editor, which reads and changes it through two
 * callbacks, so scripts in the page can see it too. The set is assigned first because those
 * callbacks rely on it.
 */
import {createQzEditor, type QzEditor} from "../../editor/api"
import {sample} from "./sample"

declare global {
  var visual: QzEditor
  /** What the user has folded. */
  var foldedBlocks: Set<string>
  var loadViewers: () => Promise<typeof import("../../editor/visual/viewers")>
}

globalThis.foldedBlocks = new Set()

const parameters = new URLSearchParams(location.search)
globalThis.visual = createQzEditor({
  element: document.querySelector<HTMLElement>("#editor")!,
  content: parameters.get("text") ?? sample,
  theme: parameters.get("theme") ?? "github-light",
  blockFolding: {
    isCollapsed: key => foldedBlocks.has(key),
    setCollapsed(key, collapsed) {
      if (collapsed) foldedBlocks.add(key)
      else foldedBlocks.delete(key)
    },
  },
})

/** For tests of the viewers alone. */
globalThis.loadViewers = () => import("../../editor/visual/viewers")
