import {type EditorOutlineNode, subscribeQzEditorOutline} from "../../../editor/api"
import {publishPluginOutline} from "../../../packages/plugin-core"
import {outlineNode} from "../analysis/heading-outline"
import {editorRepo} from "./repository"
import type {ViewContext} from "./view-context"

/** The page may stand beside the source. */
const pageEditor = () => editorRepo.getPreview() ?? editorRepo.getCurEditor()

/** Tells the window of the headings of the page that the user sees. Those of a source are told by its analysis. */
export function createPageOutline({state}: ViewContext) {
  function publish({children}: EditorOutlineNode) {
    const {document, mode} = state
    if (document && mode !== "source")
      publishPluginOutline({filePath: document.path, nodes: children.map(outlineNode)})
  }

  return {
    /** Another document shows. */
    update() {
      // An editor that hasn't read its text yet tells when it has.
      const editor = pageEditor()
      if (editor?.currentVisualDocument()) publish(editor.getOutline())
    },
    dispose: subscribeQzEditorOutline((outline, editor) => {
      if (editor === pageEditor()) publish(outline)
    }),
  }
}
