import {syntaxTree} from "@codemirror/language"
import {type EditorState, type Extension, Prec, StateField} from "@codemirror/state"
import {Decoration, type DecorationSet, EditorView, keymap, ViewPlugin} from "@codemirror/view"
import type {EditorHost} from "../../api/host"
import {codeContextAt} from "../../markdown/syntax-tree"
import {VirtualTailController} from "./controller"
import {endsNatively} from "./document-end"
import {focusVirtualTail} from "./focus"
import {type TailFiles, VirtualTailWidget} from "./widget"

export {endSeparator, endsNatively, trailingGapPosition} from "./document-end"
export {clearDropCursor, focusVirtualTail} from "./focus"
export {type TailHit, tailHitTest} from "./hit-test"
export type {TailFiles} from "./widget"

interface TailState {
  native: boolean
  decorations: DecorationSet
}

const native: TailState = {native: true, decorations: Decoration.none}
const none: TailState = {native: false, decorations: Decoration.none}

/** Moves the caret from the document's end into the line below it. */
function enterTail(host: EditorHost, view: EditorView, isArrow: boolean): boolean {
  const {state} = view
  const {main} = state.selection
  if (host.mode !== "visual" || host.composing || view.composing || !main.empty) return false
  if (isArrow ? main.head !== state.doc.length : codeContextAt(state)) return false
  return focusVirtualTail(view)
}

/**
 * There is always a line to go on writing in: where the document doesn't end in an empty one, this shows one below
 * the last block. It isn't in the document until something is typed in it.
 */
export function virtualTail(host: EditorHost, files?: TailFiles): Extension {
  const read = (state: EditorState): TailState => {
    if (host.mode !== "visual" || host.isReadOnly()) return none
    if (endsNatively(state)) return native
    const before = syntaxTree(state).topNode.lastChild?.name
    const tail = Decoration.widget({widget: new VirtualTailWidget(host, files, before), side: 1, block: true})
    return {native: false, decorations: Decoration.set(tail.range(state.doc.length))}
  }
  const field = StateField.define<TailState>({
    create: read,
    update: (_value, transaction) => read(transaction.state),
    provide: field => [
      EditorView.decorations.from(field, value => value.decorations),
      EditorView.contentAttributes.from(field, value => ({class: value.native ? "qz-native-eof" : ""})),
    ],
  })
  const arrow = {run: (view: EditorView) => enterTail(host, view, true)}
  return [
    field,
    ViewPlugin.define(view => new VirtualTailController(view, host, files)),
    Prec.highest(
      keymap.of([
        {key: "ArrowDown", ...arrow},
        {key: "ArrowRight", ...arrow},
        {key: "Mod-End", run: view => enterTail(host, view, false)},
      ]),
    ),
  ]
}
