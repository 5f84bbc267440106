import {type HighlightStyle, syntaxTree} from "@codemirror/language"
import {type Extension, Prec, type Range, RangeSet} from "@codemirror/state"
import {Decoration, type DecorationSet, EditorView, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import type {Tree} from "@lezer/common"
import {highlightTree} from "@lezer/highlight"
import {blocksIn} from "./top-blocks"

/**
 * Colours the visible text by its syntax. The framework's own highlighting passes all blocks above the visible ones at
 * every key; this one doesn't, and is as fast at the end of a long note as at its start.
 */
export function markdownHighlighting(styles: readonly HighlightStyle[]): Extension {
  const marks = new Map<string, Decoration>()

  function markOf(classes: string) {
    let mark = marks.get(classes)
    if (!mark) marks.set(classes, (mark = Decoration.mark({class: classes})))
    return mark
  }

  function decorate(tree: Tree, {visibleRanges}: EditorView): DecorationSet {
    const ranges: Range<Decoration>[] = []
    for (const visible of visibleRanges) {
      const {from, to} = visible
      const add = (start: number, end: number, classes: string) =>
        ranges.push(markOf(classes).range(start, end))
      highlightTree(blocksIn(tree, visible), styles, add, from, to)
    }
    return RangeSet.of(ranges)
  }

  const highlighter = ViewPlugin.define(
    view => {
      let tree = syntaxTree(view.state)
      let highlightedTo = view.viewport.to
      return {
        decorations: decorate(tree, view),
        update({view, state, changes, viewportChanged}: ViewUpdate) {
          const newTree = syntaxTree(state)
          const {to} = view.viewport
          const mappedTo = changes.mapPos(highlightedTo, 1)
          // Until the parser has caught up, the old colours are better than none.
          if (newTree.length < to && mappedTo >= to) {
            this.decorations = this.decorations.map(changes)
            highlightedTo = mappedTo
          } else if (newTree !== tree || viewportChanged) {
            this.decorations = decorate(newTree, view)
            highlightedTo = to
          }
          tree = newTree
        },
      }
    },
    {decorations: plugin => plugin.decorations},
  )
  return [Prec.high(highlighter), styles.map(({module}) => (module ? EditorView.styleModule.of(module) : []))]
}
