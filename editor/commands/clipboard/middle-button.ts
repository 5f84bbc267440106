// Linux pastes with the middle mouse button what was selected last. The browser keeps that as rendered text, with
// a placeholder for every hidden mark, address and bullet: pasted here, it is the selected Markdown again.
import type {EditorState} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {thisSystem} from "../../../packages/core"
import {elementOf} from "../../page-nodes"
import {copyMarkdownSource} from "./copy"

interface RememberedSelection {
  /** What a reader can select of the rendered text: the browser keeps at least this. */
  selectable: string
  /** The rendered text with labels and hidden parts: the browser keeps no more than this. */
  all: string
  source(): string
  /** Other windows know it. */
  isShared?: boolean
}

/** Of any editor, also in other windows. */
let last: RememberedSelection | undefined
/** Where it was made, unless that was another window. */
let origin: EditorState | undefined

const placeholder = /\uFFFC/g

/** What stays the same however a text is put on the clipboard. */
const characters = (text: string) => text.normalize("NFKC").replace(/[\s\u200B\uFFFC]+/g, "")

/** Whether the long text has all characters of the short one, in their order. */
function hasInOrder(long: string, short: string) {
  let found = 0
  for (let index = 0; index < long.length && found < short.length; index++)
    if (long[index] === short[found]) found++
  return found === short.length
}

function remember(state: EditorState, {contentDOM}: EditorView) {
  const selection = contentDOM.ownerDocument.getSelection()
  if (!selection?.rangeCount || !contentDOM.contains(selection.anchorNode)) return
  const {from, to} = state.selection.main
  const selectable = characters(selection.toString())
  const all = characters(selection.getRangeAt(0).toString())
  // Marks come and go in a selected text, and the browser may have kept it with or without them.
  const isSame = origin?.doc === state.doc && origin.selection.eq(state.selection)
  const before = isSame ? last : undefined
  origin = state
  last = {
    selectable: before && before.selectable.length < selectable.length ? before.selectable : selectable,
    all: before && before.all.length > all.length ? before.all : all,
    source: () => copyMarkdownSource(state) ?? state.sliceDoc(from, to),
  }
}

/** The Markdown of a rendered text. Another program's selection stays as it is, but for placeholders. */
function sourceOf(text: string) {
  const pasted = characters(text)
  const isLast = last && hasInOrder(pasted, last.selectable) && hasInOrder(last.all, pasted)
  return isLast ? last!.source() : text.replace(placeholder, "")
}

/** The browser has moved the caret to where it pastes, of which the editor may not know yet. */
function followCaret(page: Document) {
  const {anchorNode, anchorOffset} = page.getSelection() ?? {}
  const element = elementOf(anchorNode)
  const view = element && EditorView.findFromDOM(element)
  if (!view?.contentDOM.contains(element) || !anchorNode) return
  const anchor = view.posAtDOM(anchorNode, anchorOffset)
  view.dispatch({selection: {anchor}, userEvent: "select.pointer"})
}

function pasteSource(event: ClipboardEvent, page: Document) {
  const text = event.clipboardData?.getData("text/plain") ?? ""
  const source = sourceOf(text)
  if (source === text) return
  event.preventDefault()
  event.stopImmediatePropagation()
  const clipboardData = new DataTransfer()
  clipboardData.setData("text/plain", source)
  const paste = new ClipboardEvent("paste", {clipboardData, bubbles: true, cancelable: true})
  const isLeftToBrowser = event.target!.dispatchEvent(paste)
  if (isLeftToBrowser) page.execCommand("insertText", false, source)
}

/** Lets the middle button paste Markdown everywhere on the page, also into plain fields. */
function watchPage(page: Document) {
  let isMiddleButton = false
  const onMouseUp = ({button}: MouseEvent) => {
    isMiddleButton = button === 1
    // The browser pastes before it does anything else.
    setTimeout(() => (isMiddleButton = false))
  }
  const onPaste = (event: ClipboardEvent) => {
    if (!isMiddleButton) return
    isMiddleButton = false
    followCaret(page)
    pasteSource(event, page)
  }
  page.addEventListener("mouseup", onMouseUp, {capture: true})
  page.addEventListener("paste", onPaste, {capture: true})
}

/** Tells other windows of the last selection when the mouse leaves this one. */
function shareSelections({documentElement}: Document) {
  const channel = new BroadcastChannel("last-selection")
  channel.onmessage = ({data: {source, ...texts}}) => {
    last = {...texts, source: () => source, isShared: true}
    origin = undefined
  }
  documentElement.addEventListener("mouseleave", () => {
    if (!last || last.isShared) return
    channel.postMessage({...last, source: last.source()})
    last.isShared = true
  })
}

const watched = new WeakSet<Document>()

export const middleButtonPaste =
  thisSystem === "linux"
    ? EditorView.updateListener.of(({transactions, focusChanged, state, view}) => {
        const page = view.dom.ownerDocument
        if (!watched.has(page)) {
          watched.add(page)
          watchPage(page)
          shareSelections(page)
        }
        // Marks appear in the selected text when the mouse button is let go, and with the focus.
        if ((transactions.length || focusChanged) && !state.selection.main.empty) remember(state, view)
      })
    : []
