import type {EditorView} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {takeTypedText} from "../../keyboard"
import {isComposing, standsAlone} from "../../syntax"
import {claim} from "../widgets/pointer"
import {leaveBlockWidget} from "./across-blocks"
import {selectAndFocus} from "./caret"
import {runKey} from "./run-key"

/** Whether a key is pressed alone and means the key itself, not a step of an input method. */
const isPlainKey = ({state}: EditorView, event: KeyboardEvent) =>
  !(event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) &&
  !(event.isComposing || isComposing(state))

/** Undoes or redoes in the editor what a key pressed in a widget asks for. Answers whether it was such a key. */
export function runHistoryKey(view: EditorView, event: KeyboardEvent): boolean {
  const {ctrlKey, metaKey, altKey, key} = event
  const isHistoryKey = (ctrlKey || metaKey) && !altKey && /^[zy]$/i.test(key)
  return isHistoryKey && runKey(view, event)
}

/** Whether a key writes a letter, or one of others that are given. */
export function writesText(event: KeyboardEvent, letters = /^\S$/u) {
  const isShortcut = event.ctrlKey || event.metaKey || event.altKey
  return letters.test(event.key) && (!isShortcut || event.getModifierState("AltGraph"))
}

/** Keys for the whole document: they lead to its ends or select it. */
const isDocumentKey = ({ctrlKey, metaKey, altKey, shiftKey, key}: KeyboardEvent) =>
  (ctrlKey || metaKey) &&
  !altKey &&
  !shiftKey &&
  (metaKey ? /^(?:a|Home|End|ArrowUp|ArrowDown)$/i : /^(?:a|Home|End)$/i).test(key)

/**
 * Makes a block widget what is selected while its element has the focus, so that it is copied and cut, and gives the
 * element its keys: arrows lead on, Enter shows the source, Backspace and Delete remove the block. What is
 * typed or pasted comes behind it. Undo, redo and the keys for the whole document go to the editor.
 */
export function bindBlockWidgetKeys(
  editor: EditorWith<"isReadOnly" | "replaceRange" | "revealSource">,
  view: EditorView,
  element: HTMLElement,
  range: () => {from: number; to: number},
  showSource = ({from, to} = range()) => editor.revealSource(from, to),
) {
  const run = (key: string): boolean => {
    const {from, to} = range()
    if (key === "ArrowLeft" || key === "ArrowRight") {
      const isBack = key === "ArrowLeft"
      if (!standsAlone(view.state, from, to)) return selectAndFocus(view, isBack ? from : to)
      return leaveBlockWidget(view, from, isBack)
    }
    if (key === "ArrowUp" || key === "ArrowDown")
      return leaveBlockWidget(view, from, key === "ArrowUp", view.state.selection.main.goalColumn)
    if (key === "Enter") showSource()
    else if ((key === "Backspace" || key === "Delete") && !editor.isReadOnly()) {
      editor.replaceRange(from, to, "")
      view.focus()
    } else return false
    return true
  }
  const goTo = (anchor: number) => view.dispatch({selection: {anchor}, filter: false, userEvent: "select"})
  const goBehind = () => {
    goTo(range().to)
    view.focus()
  }
  const runDocumentKey = (event: KeyboardEvent) => {
    goBehind()
    if (!/^a$/i.test(event.key)) return runKey(view, event)
    view.dispatch({selection: {anchor: 0, head: view.state.doc.length}, userEvent: "select"})
    return true
  }
  // An input method would write into what is drawn, or not be at work at all.
  takeTypedText(element, typed => {
    if (editor.isReadOnly() || !typed.trim()) return
    const {selection} = view.state
    // While the block has the keyboard, it is what is selected.
    const end = element.isConnected ? range().to : selection.main.to
    const isLeft = element.isConnected && element !== element.ownerDocument.activeElement
    goTo(end)
    const typing = view.state.update(view.state.replaceSelection(typed), {
      userEvent: "input.type",
      scrollIntoView: !isLeft,
    })
    view.dispatch(typing)
    // Who has clicked elsewhere goes on there.
    if (isLeft) view.dispatch({selection: selection.map(typing.changes), userEvent: "select"})
    else view.focus()
  })
  element.addEventListener("focus", () => {
    const {from, to} = range()
    const {main} = view.state.selection
    if (main.from !== from || main.to !== to)
      view.dispatch({selection: {anchor: from, head: to}, userEvent: "select"})
  })
  element.addEventListener("paste", event => {
    if (element !== element.ownerDocument.activeElement || editor.isReadOnly()) return
    claim(event)
    goBehind()
    const {clipboardData} = event
    const options = {clipboardData, bubbles: true, cancelable: true}
    view.contentDOM.dispatchEvent(new ClipboardEvent("paste", options))
  })
  element.addEventListener("keydown", event => {
    if (event.target !== element) return
    // The browser then puts the letter behind the block, which stays.
    if (writesText(event) && !editor.isReadOnly() && !isComposing(view.state)) return goBehind()
    const isDone = isDocumentKey(event)
      ? runDocumentKey(event)
      : runHistoryKey(view, event) || (isPlainKey(view, event) && run(event.key))
    if (!isDone) return
    event.preventDefault()
    event.stopPropagation()
  })
}
