import type {EditorView} from "@codemirror/view"
import {isText} from "../page-nodes"

/**
 * The browser may end the node of the page that holds composed text right behind it, and change what follows in a node
 * of its own: where a selection reached into it, or where the text begins its node and holds a blank. The framework
 * would take that neighbour for the composed text and draw the real one anew, which breaks the composition off. Joins
 * the neighbour to it.
 *
 * To be made before the editor's view: the page calls observers in the order in which they were made, and the framework
 * must find what this one leaves.
 */
export class ComposedText {
  private view?: EditorView
  private text = ""
  private readonly observer = new MutationObserver(changes => this.join(changes))

  /** To be told of each `beforeinput` event of the editor's text. */
  beforeInput(event: InputEvent, view: EditorView) {
    this.end()
    if (event.inputType !== "insertCompositionText") return
    this.view = view
    this.text = event.data ?? ""
    // The selection covers what is replaced; the event's own range may name another node's end.
    const selection = (view.root as Document).getSelection()
    const replaced = selection?.rangeCount ? selection.getRangeAt(0) : undefined
    // Marks that show are no place to move to: the text would look like them.
    if (replaced?.startOffset === 0 && !replaced.startContainer.parentElement?.closest(".qz-source-marker"))
      view.dom.classList.add("qz-locked-marks")
    this.observer.observe(view.contentDOM, {childList: true, characterData: true, subtree: true})
  }

  private join(changes: readonly MutationRecord[]) {
    const {view, text} = this
    this.end()
    const {focusNode: composed, focusOffset} = (view!.root as Document).getSelection()!
    if (!(isText(composed) && composed.data.endsWith(text) && focusOffset === composed.length)) return
    const texts = document.createTreeWalker(view!.contentDOM, NodeFilter.SHOW_TEXT)
    texts.currentNode = composed
    const next = texts.nextNode() as Text | null
    if (!next || !changes.some(({target}) => target === next)) return
    composed.appendData(next.data)
    next.remove()
  }

  private end() {
    this.observer.disconnect()
    this.view?.dom.classList.remove("qz-locked-marks")
    this.view = undefined
  }
}
