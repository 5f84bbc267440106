import {isolateHistory} from "@codemirror/commands"
import type {EditorContext, EditorWith} from "../../context"
import {mathFencesToDollars} from "../../syntax"
import {editorTexts} from "../../texts"
import {toggleFold} from "./fold"
import {type Insertion, lineAfter, lineBefore} from "./placing"
import {type BlockTarget, bodyOf, withFolded} from "./target"

export type BlockAction = "fold" | "delete" | "copy" | "cut" | "before" | "after"

const markdownMark = "data-qz-markdown"

/** Whether the plain text beside HTML is the Markdown that it was made of, which says more. */
export const isMadeOfMarkdown = (html: string) => html.includes(`<div ${markdownMark}`)

/** A block as other programs get it. */
export function transferOf(editor: EditorWith<"parser" | "view">, target: BlockTarget) {
  const {state} = editor.view
  const body = bodyOf(state, target)
  const plain = target.prefix ? body : mathFencesToDollars(state, target.from, target.to)
  return {plain, html: `<div ${markdownMark}>${editor.parser.html(body)}</div>`}
}

async function copy(editor: EditorWith<"parser" | "preferences" | "view">, target: BlockTarget) {
  const {clipboard} = navigator
  if (!clipboard) throw new Error(editorTexts(editor.preferences.locale).blockActions.noClipboard)
  const {plain, html} = transferOf(editor, target)
  const blob = (type: string, text: string) => ({[type]: new Blob([text], {type})})
  await clipboard.write([new ClipboardItem({...blob("text/plain", plain), ...blob("text/html", html)})])
}

function remove({view}: EditorWith<"view">, {from, to}: BlockTarget) {
  view.dispatch({
    changes: {from, to},
    selection: {anchor: from},
    scrollIntoView: true,
    userEvent: "delete.block",
    annotations: isolateHistory.of("full"),
  })
}

function addLine({view}: EditorWith<"view">, {at, insert, start}: Insertion) {
  view.dispatch({
    changes: {from: at, insert},
    selection: {anchor: start},
    scrollIntoView: true,
    userEvent: "input",
    annotations: isolateHistory.of("full"),
  })
}

/** Does to a block what the user has chosen. Rejects when the clipboard can't be had; nothing is changed then. */
export async function runBlockAction(editor: EditorContext, target: BlockTarget, action: BlockAction) {
  const {view} = editor
  if (action === "fold") return toggleFold(editor, target)
  const whole = withFolded(view.state, target)
  const {doc} = view.state
  if (action === "copy" || action === "cut") await copy(editor, whole)
  // The user may have gone on while the clipboard was written.
  if (editor.destroyed || view.state.doc !== doc) return
  if (action !== "copy" && !editor.isReadOnly()) {
    if (action === "before") addLine(editor, lineBefore(view.state, target))
    else if (action === "after") addLine(editor, lineAfter(view.state, target))
    else remove(editor, whole)
  }
  view.focus()
}
