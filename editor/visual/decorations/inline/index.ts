/*
 * Builds the decoration sets for the document view and for a small text editor inside it. Both
 * builders gather reveal tests, a decoration list, ranges, a syntax tree and lines into one pass
 * object, run the same decorators over it, and turn the list into a set at the end. The pass is
 * the shared state: early steps record active constructs and the line layout, which later steps
 * read, so their order matters. Only the document builder leaves out blocks that are already
 * replaced, lays out lines and hands back atomic ranges.
 */
import {ensureSyntaxTree, syntaxTree} from "@codemirror/language"
import type {EditorSelection, EditorState, Range} from "@codemirror/state"
import type {Decoration, DecorationSet, EditorView} from "@codemirror/view"
import type {EditorContext} from "../../../context"
import {isFrontMatterPending, type TextRange} from "../../../syntax"
import {foldedRangesOf} from "../../folding"
import {layoutLineDecorations} from "../../layout"
import {AlertHeaderWidget} from "../../widgets/alert-header"
import {DecorationList} from "../decoration-list"
import {ReplacedRanges} from "../replaced-ranges"
import {revealTests} from "../reveal"
import {activateElements, decorateMultilineElements} from "./html-elements"
import {decorateLineExtras} from "./line-extras"
import {decorateNodes} from "./nodes"
import {INLINE_FORMAT_NODES, InlinePass, markdownOnly, type VisibleLine} from "./pass"
import {sourceBlocks} from "./source-blocks"
import {drawnRanges, expandVisibleRanges} from "./visible-ranges"
import {decorateWikiLinks} from "./wiki-links"

export {expandVisibleRanges} from "./visible-ranges"

const largeDocument = 262_144

/** The tree as far as it can be had at once. */
function treeUpTo(state: EditorState, position: number) {
  // The parser may not have reached the position yet. ensureSyntaxTree then gets a few
  // milliseconds, fewer in a large document, and answers null if that isn't enough; the shorter
  // tree serves instead, and text beyond its end gets no syntax decorations in this build.
  const tree = syntaxTree(state)
  if (tree.length >= position) return tree
  const budget = state.doc.length > largeDocument ? 1 : 5
  return ensureSyntaxTree(state, position, budget) ?? tree
}

/** Leaves alone what widgets stand for already. Answers the blocks of which no line is left. */
function spareBlocks(list: DecorationList, sets: readonly DecorationSet[], ranges: readonly TextRange[]) {
  const whole = new ReplacedRanges()
  for (const blocks of sets)
    for (const range of ranges)
      blocks.between(range.from, range.to, (from, to, {spec}) => {
        // Empty ranges and plain marks replace nothing. Whatever passes goes into the list's
        // replaced ranges, but only block decorations go into the result, so an inline widget
        // never makes linesIn drop a line.
        if (from === to || !(spec.widget || spec.block)) return
        list.replaced.add({from, to, widget: spec.widget})
        if (spec.block) whole.add({from, to})
      })
  return whole
}

/** The constructs that the caret touches. */
function activateNodes({tree, ranges, tests, active}: InlinePass) {
  if (!tests.focused) return
  for (const range of ranges)
    tree.iterate({
      ...range,
      mode: markdownOnly,
      enter({name, from, to}) {
        // Formats inside code are not looked for. For other nodes the children are visited too, so
        // an outer and an inner format can both become active.
        if (name === "FencedCode" || name === "CodeBlock") return false
        const isActive = INLINE_FORMAT_NODES.has(name)
          ? tests.caretAt(from, to)
          : /^(?:ATX|Setext)Heading/.test(name) && tests.endOn(from, to)
        if (isActive) active.push({from, to})
      },
    })
}

function linesIn({doc}: EditorState, ranges: readonly TextRange[], blocks: ReplacedRanges): VisibleLine[] {
  const lines: VisibleLine[] = []
  for (const range of ranges)
    for (let position = range.from; position <= range.to; ) {
      // Lines are clipped to the range, and the text is cut alike, so that `from` plus an index
      // into `text` is a document position. A line from 100 to 180 in a range that begins at 120
      // gives from 120 and the text from its 20th character on. Stepping past the line break also
      // moves on from empty lines.
      const line = doc.lineAt(position)
      const from = Math.max(line.from, range.from)
      const to = Math.min(line.to, range.to)
      const text = line.text.slice(from - line.from, to - line.from)
      if (!blocks.covers(from, to)) lines.push({number: line.number, from, to, text})
      position = line.to + 1
    }
  return lines
}

function decorateAlertHeads({layout, list, tests}: InlinePass) {
  for (const {from, to, type} of layout.alerts.values()) {
    list.widget(from, new AlertHeaderWidget(type), -1, {qzEcho: true})
    if (tests.caretAt(from, to) || tests.inSource(from, to))
      list.mark(from, to, {class: "qz-alert-source qz-source-marker"})
    else list.hide(from, to)
  }
}

function layOutLines(pass: InlinePass, blocks: ReplacedRanges) {
  const {state, tree, tests, list, lines} = pass
  // Must be set before decorateAlertHeads and decorateNodes run, since both read the alerts from
  // it, and list marks look up their markers there.
  pass.layout = layoutLineDecorations(state, tree.topNode, new Set(lines.map(line => line.number)), {
    hasCaretIn: tests.endOn,
    isCovered: (from, to) => blocks.covers(from, to),
    drawnEnd: (from, to) => list.replaced.endBehind(from, to),
    isRevealed: tests.inSource,
    tasksEnabled: pass.enabled("tasks"),
  })
  list.ranges.push(...pass.layout.ranges)
  decorateAlertHeads(pass)
}

function decorateText(pass: InlinePass, layOut?: () => void) {
  // Activation comes before the nodes are decorated, because marks ask the pass whether their
  // construct is active when they choose between showing and hiding.
  activateNodes(pass)
  decorateWikiLinks(pass)
  decorateMultilineElements(pass)
  activateElements(pass)
  layOut?.()
  decorateNodes(pass)
  decorateLineExtras(pass)
}

/**
 * Decorates the visible lines: Markdown hides away from the caret, and each line is set as its block asks.
 * @param blocks what the block pass made of the document
 * @param selection the selection that decides which marks show
 * @param atomic gets the collapsed lines, over which the caret jumps
 */
export function buildInlineDecorations(
  editor: EditorContext,
  view: EditorView,
  blocks: DecorationSet,
  selection: EditorSelection,
  atomic: Range<Decoration>[],
): DecorationSet {
  const {state} = view
  const tests = revealTests(editor, state, selection, view)
  const list = new DecorationList(state.doc, tests)
  const ranges = expandVisibleRanges(state.doc, drawnRanges(view))
  // Fills the list's replaced ranges as well as answering the blocks, so it has to come before the
  // lines are gathered and anything is decorated.
  const spared = spareBlocks(list, [blocks, foldedRangesOf(state)], ranges)
  const tree = treeUpTo(state, view.viewport.to)
  if (isFrontMatterPending(state)) list.line(0, {class: "qz-front-matter-opener"})
  const lines = sourceBlocks(tree, list, linesIn(state, ranges, spared))

  const document = editor.nearestVisualDocument(state)
  const pass = new InlinePass(editor, view, tree, list, ranges, lines, document)
  decorateText(pass, () => layOutLines(pass, spared))
  // Read only now, because the layout is assigned while decorateText runs.
  atomic.push(...pass.layout.atomic)
  return list.toSet()
}

/** Decorates the text of a small editor inside the document, in which there is nothing but inline Markdown. */
export function buildTextDecorations(editor: EditorContext, view: EditorView): DecorationSet {
  const {state} = view
  const tests = revealTests(editor, state, undefined, view)
  const list = new DecorationList(state.doc, tests)
  const ranges = [{from: 0, to: state.doc.length}]
  const tree = treeUpTo(state, state.doc.length)
  const lines = linesIn(state, ranges, new ReplacedRanges())
  // The document's data comes from the main view's state, not from that of the small editor, whose
  // text is its own.
  const document = editor.nearestVisualDocument(editor.view.state)
  decorateText(new InlinePass(editor, view, tree, list, ranges, lines, document))
  return list.toSet()
}
