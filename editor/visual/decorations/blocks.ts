import type {EditorState} from "@codemirror/state"
import {Decoration, type DecorationSet} from "@codemirror/view"
import type {EditorHost} from "../../api/host"
import type {IndexedBlock} from "../../markdown/block-index/records"
import {DecorationList} from "./decoration-list"
import {type RevealTests, revealTests} from "./reveal"

/** What a kind of block is decorated with. */
export interface BlockPass {
  host: EditorHost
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
  host: EditorHost,
  state: EditorState,
  kinds: readonly BlockKind[] = blockKinds,
): DecorationSet {
  if (host.mode === "source") return Decoration.none
  const tests = revealTests(host, state)
  const list = new DecorationList(state.doc, tests)
  const showsSource = ({from, to}: IndexedBlock) =>
    tests.inSource(from, to) || (host.composing && tests.touched(from, to))
  const pass: BlockPass = {host, state, tests, list, showsSource}
  for (const block of host.visualDocument(state)?.blocks ?? [])
    if (!list.replaced.covers(block.from, block.to)) kinds.some(kind => kind(pass, block))
  return list.toSet()
}
