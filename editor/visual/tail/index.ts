import {syntaxTree} from "@codemirror/language"
import {type EditorState, type Extension, Prec, StateField} from "@codemirror/state"
import {Decoration, type DecorationSet, EditorView, keymap, ViewPlugin} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {closingFence, codeContextAt, endsNatively, isComposing, visualModeFacet} from "../../syntax"
import {isOnLineOf} from "../navigation/caret"
import {VirtualTailController} from "./controller"
import {focusVirtualTail} from "./focus"
import {type TailFiles, VirtualTailWidget} from "./widget"

export {endSeparator, endsNatively, trailingGapPosition} from "../../syntax"
export {clearDropCursor, focusVirtualTail} from "./focus"
export {type TailHit, tailHitTest} from "./hit-test"
export type {TailFiles} from "./widget"

interface TailState {
  native: boolean
  decorations: DecorationSet
}

const native: TailState = {native: true, decorations: Decoration.none}
const none: TailState = {native: false, decorations: Decoration.none}

/** Whether nothing that shows follows the caret: it stands at the document's end or at that of a last code block. */
function isAtEnd(view: EditorView, key: TailKey): boolean {
  const {state} = view
  const {head} = state.selection.main
  if (head === state.doc.length) return true
  const code = codeContextAt(state, head)
  if (!code?.fenced || !closingFence(code.node) || code.node.to !== state.doc.length) return false
  return key === "ArrowDown" ? isOnLineOf(view, code.to) : head === code.to
}

type TailKey = "ArrowDown" | "ArrowRight" | "Mod-End"

/** Moves the caret from the last text into the line below it. */
function enterTail(view: EditorView, key: TailKey): boolean {
  const {state} = view
  if (!state.facet(visualModeFacet) || isComposing(state) || !state.selection.main.empty) return false
  if (key === "Mod-End" ? codeContextAt(state) : !isAtEnd(view, key)) return false
  return focusVirtualTail(view)
}

/**
 * There is always a line to go on writing in: where the document doesn't end in an empty one, this shows one below
 * the last block. It isn't in the document until something is typed in it.
 */
export function virtualTail(editor: EditorContext, files?: TailFiles): Extension {
  const read = (state: EditorState): TailState => {
    if (!state.facet(visualModeFacet) || state.readOnly) return none
    if (endsNatively(state)) return native
    const before = syntaxTree(state).topNode.lastChild?.name
    const tail = Decoration.widget({
      widget: new VirtualTailWidget(editor, files, before),
      // Below the drawing of a last block whose source is open.
      side: 2,
      block: true,
    })
    return {native: false, decorations: Decoration.set(tail.range(state.doc.length))}
  }
  const field = StateField.define<TailState>({
    create: read,
    update: (value, {state, changes}) =>
      isComposing(state) ? {...value, decorations: value.decorations.map(changes)} : read(state),
    provide: field => [
      EditorView.decorations.from(field, value => value.decorations),
      EditorView.contentAttributes.from(field, value => ({class: value.native ? "qz-native-eof" : ""})),
    ],
  })
  const keys: TailKey[] = ["ArrowDown", "ArrowRight", "Mod-End"]
  return [
    field,
    ViewPlugin.define(view => new VirtualTailController(view, files)),
    Prec.highest(keymap.of(keys.map(key => ({key, run: view => enterTail(view, key)})))),
  ]
}
