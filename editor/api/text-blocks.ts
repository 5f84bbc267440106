import type {EditorState, Text, Transaction} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {MarkdownBlock, SyntaxOptions} from "../markdown"
import {MarkdownBlockIndex, type MarkdownIndex} from "../markdown/block-index"
import {readBlocks} from "../markdown/block-index/compute"
import {
  draftMaskedDocument,
  frontMatterMaskedDocument,
  isComposing,
  syntaxOptionsFacet,
  type TextRange,
  visualModeFacet,
} from "../syntax"
import {showIndexFailure} from "./index-failure"

/** The text as its blocks are read: what is half typed hides nothing below it. */
const indexedText = (state: EditorState) => frontMatterMaskedDocument(state, draftMaskedDocument(state))

/** What lines are decorated by, moved along with an edit. */
function moveIndex(
  {blocks, footnotes, references}: MarkdownIndex,
  {changes, newDoc}: Transaction,
): MarkdownIndex {
  const move = <Place extends TextRange>(places: readonly Place[]) =>
    places.flatMap(place => {
      const from = changes.mapPos(place.from, 1)
      const to = changes.mapPos(place.to, -1)
      // What is typed at its end belongs to it, a line below does not.
      return from < to ? {...place, from, to: newDoc.lineAt(to).to} : []
    })
  return {
    blocks: move(blocks.filter(({type}) => type === "html_block")),
    footnotes: move(footnotes),
    references,
  }
}

/** The blocks of an editor's text, which are read in the background where it is a long one. */
export class TextBlocks {
  private readonly index: MarkdownBlockIndex
  private last?: {text: string; options: SyntaxOptions; blocks: readonly MarkdownBlock[]}
  private known?: {doc: Text; index: MarkdownIndex}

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
    const {docChanged, startState, newDoc} = transaction
    if (docChanged && this.known)
      this.known =
        this.known.doc === startState.doc
          ? {doc: newDoc, index: moveIndex(this.known.index, transaction)}
          : undefined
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

  /** Those that lines are decorated by: while a text is being read, the last ones at their places in it. */
  nearest(state: EditorState): MarkdownIndex | undefined {
    const index = this.find(state)
    if (index) this.known = {doc: state.doc, index}
    return this.known?.doc === state.doc ? this.known.index : undefined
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
