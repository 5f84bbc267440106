import type {EditorView} from "@codemirror/view"

/**
 * Where composed text begins its node of the page, the browser moves it to another one as soon as it holds a blank. The
 * framework would then take what stays behind for the composed text and draw the real one anew, which breaks the
 * composition off. Brings both together again.
 *
 * To be made before the editor's view: the page calls observers in the order in which they were made, and the framework
 * must find what this one leaves.
 */
export class ComposedText {
  private node?: Node
  private view?: EditorView
  private readonly observer = new MutationObserver(() => this.join())

  /** To be told of each `beforeinput` event of the editor's text. */
  beforeInput(event: InputEvent, view: EditorView) {
    this.end()
    if (event.inputType !== "insertCompositionText") return
    // The selection covers what is replaced; the event's own range may name another node's end.
    const selection = (view.root as Document).getSelection()
    const replaced = selection?.rangeCount ? selection.getRangeAt(0) : undefined
    if (replaced?.startOffset !== 0) return
    this.node = replaced.startContainer
    this.view = view
    // Marks that show are no place to move to: the text would look like them.
    view.dom.classList.toggle("qz-locked-marks", !this.node.parentElement?.closest(".qz-source-marker"))
    this.observer.observe(view.contentDOM, {childList: true, characterData: true, subtree: true})
  }

  private join() {
    const {node, view} = this
    this.end()
    const composed = (view?.root as Document | undefined)?.getSelection()?.focusNode
    if (!(node instanceof Text && composed instanceof Text) || node === composed || !node.isConnected) return
    composed.appendData(node.data)
    node.remove()
  }

  private end() {
    this.observer.disconnect()
    this.view?.dom.classList.remove("qz-locked-marks")
    this.node = this.view = undefined
  }
}
