/*
 * Finds the block around the caret and sets it apart from the others by classes, as two
 * preferences ask. Text lines get their class through line decorations, computed in each update
 * for the visible ranges. Widgets between the lines get theirs directly on their elements, in a
 * microtask after the update. Both paths ask a classifier built from the current state, so they
 * follow the same rule.
 */
import {syntaxTree} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import {Decoration, type DecorationSet, type EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import type {EditorWith} from "../context"
import {
  bareListMarkerLine,
  blankRunAt,
  blockWithHardBreakTail,
  isList,
  listContinuationLine,
  listSegmentAt,
  quotedListContinuationLine,
  type TextRange,
  topLevelBlock,
  visualModeFacet,
} from "../syntax"

/** The block around a position, as the user sees it: one paragraph of a quote, one part of a split list. */
export function currentBlockRange(state: EditorState, position = state.selection.main.head): TextRange {
  const line = state.doc.lineAt(position)
  const whole = {from: line.from, to: line.to}
  const {topNode} = syntaxTree(state)
  const run = blankRunAt(state, line.number)
  if ((run && !run.inList) || bareListMarkerLine(state, position, true)) return whole

  // Steps over indentation and quote marks, so that a caret at the start of "> text" is looked up
  // at offset 2, in the paragraph rather than the quote.
  const at = Math.max(position, line.from + /^[ \t>]*/.exec(line.text)![0].length)
  const continued = quotedListContinuationLine(state, line.number) ?? listContinuationLine(state, line.number)
  const tailed = continued ? undefined : blockWithHardBreakTail(state, at, true)
  // At the end of a line the block lies to the left; looking right from there could miss it. An
  // empty line has nothing to its left.
  const side = line.length && at === line.to ? -1 : 1
  const block = continued
    ? topLevelBlock(continued, true)
    : (tailed?.node ?? topLevelBlock(topNode.resolve(at, side), true))
  if (!block.parent || block.name === "Blockquote") return whole
  // A continuation line can lie behind the end of its block, so the range is stretched to take it
  // in.
  const end = continued ? Math.max(block.to, line.to) : tailed?.to
  const segment = isList(block) && listSegmentAt(state, block, at, end)
  return segment || {from: block.from, to: end ?? block.to}
}

const currentClass = "qz-current-block"
const mutedClass = "qz-focus-muted"

/** Sets the block with the caret apart, or dims all others. */
class CurrentBlock implements PluginValue {
  decorations: DecorationSet = Decoration.none
  private active = false
  private pending = false
  private destroyed = false

  constructor(
    private readonly view: EditorView,
    private readonly editor: EditorWith<"preferences">,
  ) {
    this.update()
  }

  update() {
    const {highlightCurrentBlock, focusMode} = this.editor.preferences
    const active = this.view.state.facet(visualModeFacet) && Boolean(highlightCurrentBlock || focusMode)
    // The update that switches the highlight off still runs through, since it has to clear the
    // decorations and the widgets' classes.
    if (!active && !this.active) return
    this.active = active
    const classAt = this.classifier()
    this.decorations = active ? this.decorateLines(classAt) : Decoration.none
    if (this.pending) return
    this.pending = true
    // The view changes its DOM only after its plugins have updated, so the widgets are visited
    // later. Several updates before that share one visit, which reads the state anew.
    queueMicrotask(() => {
      this.pending = false
      if (!this.destroyed) this.decorateWidgets()
    })
  }

  /** The class of what stands at a position; the line below the last block counts only while it has the focus. */
  private classifier() {
    const {view, editor, active} = this
    const {highlightCurrentBlock, focusMode} = editor.preferences
    const {state} = view
    const tailHasFocus = view.root.activeElement?.closest(".qz-virtual-tail") != null
    const block = currentBlockRange(state)
    // Lines are asked about by their start. A block that begins at offset 2 of its line would
    // otherwise lose its first line.
    const from = state.doc.lineAt(block.from).from
    return (position: number, isTail = false) => {
      if (!active) return ""
      const isCurrent = tailHasFocus ? isTail : !isTail && position >= from && position <= block.to
      if (isCurrent) return highlightCurrentBlock ? currentClass : ""
      return focusMode ? mutedClass : ""
    }
  }

  private decorateLines(classAt: (position: number) => string) {
    const {state, visibleRanges} = this.view
    // Two visible ranges can share a line, which the map keeps once. Its order is that of the
    // document, as Decoration.set needs for ranges it isn't told to sort.
    const lines = new Map<number, string>()
    for (const {from, to} of visibleRanges)
      for (let position = from; position <= to; ) {
        const line = state.doc.lineAt(position)
        lines.set(line.from, classAt(line.from))
        position = line.to + 1
      }
    const decorated = [...lines].filter(([, name]) => name)
    return Decoration.set(decorated.map(([from, name]) => Decoration.line({class: name}).range(from)))
  }

  private decorateWidgets() {
    const classAt = this.classifier()
    for (const element of this.view.contentDOM.children) {
      if (element.classList.contains("cm-line")) continue
      const name = classAt(this.view.posAtDOM(element), element.classList.contains("qz-virtual-tail"))
      // Toggling both classes also takes off one left from an earlier visit; an empty name removes
      // both.
      for (const each of [currentClass, mutedClass]) element.classList.toggle(each, each === name)
    }
  }

  destroy() {
    this.destroyed = true
  }
}

export const currentBlockHighlight = (editor: EditorWith<"preferences">) =>
  ViewPlugin.define(view => new CurrentBlock(view, editor), {decorations: plugin => plugin.decorations})
