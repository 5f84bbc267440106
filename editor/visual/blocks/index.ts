import {type EditorState, RangeSet} from "@codemirror/state"
import {Decoration} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {visualModeFacet} from "../../syntax"
import {diagramBlock} from "./diagram"
import {embedBlock, pluginBlock} from "./embed"
import {frontMatterBlock} from "./front-matter"
import {htmlBlock} from "./html"
import {imageBlock} from "./image"
import {nestedDrawingBlock} from "./nested-drawing"
import {nestedTableBlock} from "./nested-table"
import {type BlockDecorations, type BlockKind, BlockPass} from "./pass"
import {tableBlock} from "./table"
import {tocBlock} from "./toc"

/** The kinds of blocks that widgets stand for; the first that takes a block wins. The others stay text. */
const blockKinds: readonly BlockKind[] = [
  frontMatterBlock,
  diagramBlock,
  imageBlock,
  embedBlock,
  pluginBlock,
  tocBlock,
  tableBlock,
  nestedTableBlock,
  nestedDrawingBlock,
  htmlBlock,
]

const none: BlockDecorations = {decorations: Decoration.none, asked: RangeSet.empty}

/** Decorates the blocks of the whole document, whichever part of it is visible. */
export function buildBlockDecorations(editor: EditorContext, state: EditorState): BlockDecorations {
  if (!state.facet(visualModeFacet)) return none
  const pass = new BlockPass(editor, state)
  for (const block of editor.visualDocument(state)?.blocks ?? [])
    if (!pass.list.replaced.covers(block.from, block.to)) blockKinds.some(kind => kind(pass, block))
  return pass.result
}
