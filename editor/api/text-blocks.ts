import type {EditorState, Transaction} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {MarkdownBlock, SyntaxOptions} from "../markdown"
import {MarkdownBlockIndex, type MarkdownIndex} from "../markdown/block-index"
import {readBlocks} from "../markdown/block-index/compute"
import {
  draftMaskedDocument,
  frontMatterMaskedDocument,
  isComposing,
  syntaxOptionsFacet,
  visualModeFacet,
} from "../syntax"
import {showIndexFailure} from "./index-failure"

/** The text as its blocks are read: what is half typed hides nothing below it. */
const indexedText = (state: EditorState) => frontMatterMaskedDocument(state, draftMaskedDocument(state))

/** The blocks of an editor's text, which are read in the background where it is a long one. */
export class TextBlocks {
  private readonly index: MarkdownBlockIndex
  private last?: {text: string; options: SyntaxOptions; blocks: readonly MarkdownBlock[]}

  /** Called when a background result or its failure has arrived. */
  onRead?: () => void

  constructor(editor: {readonly view: EditorView}) {
    this.index = new MarkdownBlockIndex(
      () => this.onRead?.(),
      error => showIndexFailure(editor.view.dom, error),
      () => editor.view.dom.checkVisibility(),
    )
  }

  /** Must hear of each transaction before the view does. */
  update(transaction: Transaction) {
    this.index.update(transaction)
  }

  /** Has the text read that shows. */
  follow(state: EditorState) {
    if (state.facet(visualModeFacet) && !isComposing(state))
      this.index.get(indexedText(state), state.facet(syntaxOptionsFacet))
  }

  /** Nothing while they are being read. */
  find(state: EditorState): MarkdownIndex | undefined {
    return this.index.find(indexedText(state), state.facet(syntaxOptionsFacet))
  }

  /** Reads them at once, unless it is the text that was read last. */
  read(text: string, options: SyntaxOptions): readonly MarkdownBlock[] {
    if (this.last?.text !== text || this.last.options !== options)
      this.last = {text, options, blocks: readBlocks(text, options)}
    return this.last.blocks
  }

  destroy() {
    this.index.destroy()
  }
}
