import type {EditorView} from "@codemirror/view"
import {elementOf, isText} from "../page-nodes"
import {makeRoomForPhrase} from "./composed-phrase"

/** What the browser is about to write, and where: the range stays in front of it when the page changes. */
interface Expected {
  text: string
  start: Range
  view: EditorView
}

/** Composed text in the page. */
interface Written {
  node: Text
  from: number
  to: number
}

/** The browser writes at the place, or into a node right before or behind it. */
function find({text, start}: Expected, changes: readonly MutationRecord[]): Written | undefined {
  const {startContainer, startOffset} = start
  const changed = changes.flatMap(({target, addedNodes}) => [target, ...addedNodes])
  // A word there may begin with the same letters.
  const isThere = !changed.length || changed.includes(startContainer)
  if (isThere && isText(startContainer) && startContainer.data.startsWith(text, startOffset))
    return {node: startContainer, from: startOffset, to: startOffset + text.length}
  for (const node of changed.filter(isText)) {
    if (!node.isConnected) continue
    const isBefore = start.comparePoint(node, 0) < 0
    const from = isBefore ? node.length - text.length : 0
    if (from >= 0 && node.data.startsWith(text, from)) return {node, from, to: from + text.length}
  }
}

/**
 * The browser puts the caret as many letters behind the text's start as the selection stood before it told of the
 * composition: elsewhere, if that has made room.
 */
function placeCaret(view: EditorView, {node, from, to}: Written) {
  const selection = (view.root as Document).getSelection()!
  const {focusNode, focusOffset} = selection
  if (focusNode !== node || focusOffset < from || focusOffset > to) selection.collapse(node, to)
}

/**
 * The browser may end the node that holds composed text right behind it, and change what follows in a node of its own:
 * where the text begins its node and holds a blank. The framework would take that neighbour for the composed text.
 */
function joinNeighbour(view: EditorView, {node, to}: Written, changes: readonly MutationRecord[]) {
  if (to < node.length) return
  const texts = view.contentDOM.ownerDocument.createTreeWalker(view.contentDOM, NodeFilter.SHOW_TEXT)
  texts.currentNode = node
  const next = texts.nextNode() as Text | null
  if (!next || !changes.some(({target}) => target === next)) return
  node.appendData(next.data)
  next.remove()
}

/**
 * Puts right what the browser makes of the page when an input method writes: else the framework draws the text anew,
 * which breaks the composition off.
 *
 * To be made before the editor's view: the page calls observers in the order in which they were made, and the framework
 * must find what this one leaves.
 */
export class ComposedText {
  private expected?: Expected
  private readonly observer = new MutationObserver(changes => this.settle(changes))

  /**
   * Listens to the input methods that write in a view. Answers the function that ends it.
   * @param isOwn whether an event is meant for the view's text, not for an input in a widget
   */
  follow(view: EditorView, isOwn: (event: Event) => boolean = () => true): () => void {
    const stop = new AbortController()
    const listen = (type: string, listener: (event: Event) => void) =>
      view.contentDOM.addEventListener(type, event => isOwn(event) && listener(event), {
        capture: true,
        signal: stop.signal,
      })
    // Before the framework hears of it, which deletes a selection over several lines.
    listen("compositionstart", () => makeRoomForPhrase(view))
    listen("beforeinput", event => this.beforeInput(event as InputEvent, view))
    // The observer may come too late for the browser.
    listen("input", () => this.settle(this.observer.takeRecords()))
    return () => stop.abort()
  }

  private beforeInput({inputType, data}: InputEvent, view: EditorView) {
    this.end()
    // The selection covers what is replaced; the event's own range may name another node's end.
    const selection = (view.root as Document).getSelection()
    if (inputType !== "insertCompositionText" || !data || !selection?.rangeCount) return
    const start = selection.getRangeAt(0).cloneRange()
    start.collapse(true)
    this.expected = {text: data, start, view}
    view.dom.classList.add("qz-composed")
    // Marks that show are no place to move to: the text would look like them.
    const isInMark = elementOf(start.startContainer)?.closest(".qz-source-marker")
    if (start.startOffset === 0 && !isInMark) view.dom.classList.add("qz-locked-marks")
    this.observer.observe(view.contentDOM, {childList: true, characterData: true, subtree: true})
  }

  private settle(changes: readonly MutationRecord[]) {
    const {expected} = this
    this.end()
    const written = expected && find(expected, changes)
    if (!written) return
    placeCaret(expected.view, written)
    joinNeighbour(expected.view, written, changes)
  }

  private end() {
    this.observer.disconnect()
    this.expected?.view.dom.classList.remove("qz-locked-marks", "qz-composed")
    this.expected = undefined
  }
}
