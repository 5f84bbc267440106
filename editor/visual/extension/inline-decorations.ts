import {syntaxTree} from "@codemirror/language"
import {
  type ChangeDesc,
  type EditorSelection,
  type EditorState,
  type Range,
  RangeSet,
  type StateEffect,
  type StateField,
  type Transaction,
} from "@codemirror/state"
import {
  Decoration,
  type DecorationSet,
  EditorView,
  type PluginValue,
  ViewPlugin,
  type ViewUpdate,
} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {linkStatusEffect} from "../../references"
import {
  codeContextAt,
  isComposing,
  isDragging,
  refreshVisualEffect,
  setSourceRange,
  sourceRangeOf,
  visualModeFacet,
} from "../../syntax"
import type {BlockDecorations} from "../blocks/pass"
import {isAtomic} from "../decorations/atomic"
import {buildInlineDecorations} from "../decorations/inline"
import {foldedRangesOf} from "../folding"
import {setVisualLineMoveOrigin} from "../visual-line-origin"
import {showsOtherwise} from "./shows-otherwise"

/**
 * The framework takes its default line height and character width from the first line of up to 20 plain characters.
 * Lines are set apart and headings are large here, so the text of such lines is wrapped: then it measures a line of
 * its own making.
 */
const measurable = /^[ -~]{1,20}$/
const layoutText = Decoration.mark({class: "qz-layout-text", inclusive: true})

const markdownCharacter = /[\\`*_[\]<>~!^|#:$=]/
const longestQuietMove = 256

/** Whether a caret move can't change what is revealed: it stays inside code, plain text or a word. */
function isQuietMove(startState: EditorState, state: EditorState) {
  const [before, after] = [startState.selection, state.selection]
  if (before.ranges.length > 1 || after.ranges.length > 1) return false
  if (!before.main.empty || !after.main.empty) return false
  const from = Math.min(before.main.head, after.main.head)
  const to = Math.max(before.main.head, after.main.head)
  const line = state.doc.lineAt(from)
  if (to > line.to) return false
  const [oldCode, newCode] = [codeContextAt(state, before.main.head), codeContextAt(state, after.main.head)]
  if (oldCode?.fenced && oldCode.from === newCode?.from && oldCode.to === newCode.to)
    return from >= oldCode.from && to <= oldCode.to
  if (!markdownCharacter.test(line.text)) return true
  if (from <= line.from || to >= line.to || to - from >= longestQuietMove) return false
  return /^[\p{L}\p{N}]*$/u.test(state.sliceDoc(from - 1, to + 1))
}

const redraws = (effect: StateEffect<unknown>) =>
  effect.is(refreshVisualEffect) || effect.is(setVisualLineMoveOrigin) || effect.is(linkStatusEffect)

const rebuilds = (transaction: Transaction) => transaction.reconfigured || transaction.effects.some(redraws)

function needsBuild(update: ViewUpdate): boolean {
  const {startState, state, transactions} = update
  const isStale = update.docChanged || update.focusChanged || update.viewportChanged
  if (isStale || syntaxTree(startState) !== syntaxTree(state) || transactions.some(rebuilds)) return true
  if (showsOtherwise(startState, state) || foldedRangesOf(startState) !== foldedRangesOf(state)) return true
  if (!update.selectionSet) return false
  const plain = !sourceRangeOf(state) && transactions.every(({effects}) => !effects.length)
  return !(plain && isQuietMove(startState, state))
}

class InlineDecorations implements PluginValue {
  decorations: DecorationSet = Decoration.none
  layoutText: DecorationSet = Decoration.none
  atomicRanges: RangeSet<Decoration> = RangeSet.empty
  /** The selection that decides which marks show. */
  private revealing: EditorSelection
  private destroyed = false

  constructor(
    private readonly view: EditorView,
    private readonly editor: EditorContext,
    private readonly blocks: StateField<BlockDecorations>,
  ) {
    this.revealing = view.state.selection
    this.build(view)
    view.contentDOM.addEventListener("focus", this.onFocusChange)
    view.contentDOM.addEventListener("blur", this.onFocusChange)
  }

  private build(view: EditorView) {
    const {editor} = this
    if (!view.state.facet(visualModeFacet)) {
      this.decorations = this.layoutText = this.atomicRanges = Decoration.none
      return
    }
    const collapsed: Range<Decoration>[] = []
    const blocks = view.state.field(this.blocks).decorations
    this.decorations = buildInlineDecorations(editor, view, blocks, this.revealing, collapsed)
    const lines: Range<Decoration>[] = []
    for (const cursor = this.decorations.iter(); cursor.value; cursor.next()) {
      const {from, to, value} = cursor
      if (from < to || value.spec.widget || lines.at(-1)?.from === from) continue
      const line = view.state.doc.lineAt(from)
      if (measurable.test(line.text)) lines.push(layoutText.range(line.from, line.to))
    }
    this.layoutText = Decoration.set(lines)
    const atomic = this.decorations.update({
      filter: (_from, _to, value) => isAtomic(value) && !value.spec.qzEcho,
    })
    this.atomicRanges = atomic.update({add: collapsed, sort: true})
  }

  private map(changes: ChangeDesc, {doc}: EditorState) {
    // No widget can stand in place of a line break that has come into its text. The view would break.
    this.decorations = this.decorations.map(changes).update({
      filter: (from, to, value) => !value.point || to <= doc.lineAt(from).to,
    })
    this.layoutText = this.layoutText.map(changes)
    this.atomicRanges = this.atomicRanges.map(changes)
    this.revealing = this.revealing.map(changes)
  }

  update(update: ViewUpdate) {
    const {changes, docChanged, viewportChanged, state, view} = update
    if (isComposing(state) || (isDragging(state) && (docChanged || !viewportChanged)))
      return this.map(changes, state)
    // Lines that a drag scrolls into view are decorated; the others stay as they are.
    if (!isDragging(state)) {
      if (!needsBuild(update)) return
      this.revealing = state.selection
    }
    this.build(view)
  }

  /** Everything shows rendered once the focus has left; a block shown as source does so only till then. */
  private readonly onFocusChange = () =>
    queueMicrotask(() => {
      if (this.destroyed) return
      const {editor, view} = this
      const hasLeft = !view.hasFocus && !view.dom.contains(view.root.activeElement)
      if (hasLeft && sourceRangeOf(view.state)) view.dispatch({effects: setSourceRange.of(null)})
      editor.refreshVisual()
    })

  destroy() {
    this.destroyed = true
    this.view.contentDOM.removeEventListener("focus", this.onFocusChange)
    this.view.contentDOM.removeEventListener("blur", this.onFocusChange)
  }
}

/** Decorates the visible lines; `blocks` holds the blocks that widgets stand for. */
export const inlineDecorationPlugin = (editor: EditorContext, blocks: StateField<BlockDecorations>) =>
  ViewPlugin.define(view => new InlineDecorations(view, editor, blocks), {
    decorations: plugin => plugin.decorations,
    provide: plugin => [
      EditorView.outerDecorations.of(view => view.plugin(plugin)?.layoutText ?? Decoration.none),
      EditorView.atomicRanges.of(view => view.plugin(plugin)?.atomicRanges ?? RangeSet.empty),
    ],
  })
