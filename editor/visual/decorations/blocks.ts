import type {EditorState} from "@codemirror/state"
import {Decoration, type DecorationSet} from "@codemirror/view"
import type {EditorContext} from "../../context"
import type {IndexedBlock} from "../../markdown/block-index/records"
import {visualModeFacet} from "../../syntax"
import {DecorationList} from "./decoration-list"
import {type RevealTests, revealTests} from "./reveal"

/** What a kind of block is decorated with. */
export interface BlockPass {
  editor: EditorContext
  state: EditorState
  tests: RevealTests
  list: DecorationList
  /** Whether a block stays text: its source was asked for, or an input method is composing in it. */
  showsSource(block: IndexedBlock): boolean
}

/** Replaces a block by its widget, if it is of the kind. Answers whether the block is settled. */
export type BlockKind = (pass: BlockPass, block: IndexedBlock) => boolean

/** The kinds of blocks that widgets stand for; the first that settles a block wins. The others stay text. */
const blockKinds: readonly BlockKind[] = []

/** Decorates the blocks of the whole document, whichever part of it is visible. */
export function buildBlockDecorations(
  editor: EditorContext,
  state: EditorState,
  kinds: readonly BlockKind[] = blockKinds,
): DecorationSet {
  if (!state.facet(visualModeFacet)) return Decoration.none
  const tests = revealTests(editor, state)
  const list = new DecorationList(state.doc, tests)
  const showsSource = ({from, to}: IndexedBlock) =>
    tests.inSource(from, to) || (editor.composing && tests.touched(from, to))
  const pass: BlockPass = {editor, state, tests, list, showsSource}
  for (const block of editor.visualDocument(state)?.blocks ?? [])
    if (!list.replaced.covers(block.from, block.to)) kinds.some(kind => kind(pass, block))
  return list.toSet()
}
