import type {EditorState, Range} from "@codemirror/state"
import type {DecorationSet} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {countEquations, isMathLanguage} from "../../markdown"
import type {IndexedBlock} from "../../markdown/block-index/records"
import {isComposing} from "../../syntax"
import {DecorationList} from "../decorations/decoration-list"
import {type RevealTests, revealTests} from "../decorations/reveal"
import {AskedTest, type AskedTests, askedTests, type SelectionTest} from "./selection-tests"

export interface BlockDecorations {
  decorations: DecorationSet
  /** What was asked of the selection: another answer makes other decorations. */
  asked: AskedTests
}

/** Decorating the blocks of a document once. */
export class BlockPass {
  readonly tests: RevealTests
  readonly list: DecorationList
  private readonly asked: Range<AskedTest>[] = []
  private equations = 0

  constructor(
    readonly editor: EditorContext,
    readonly state: EditorState,
  ) {
    this.tests = revealTests(editor, state)
    this.list = new DecorationList(state.doc, this.tests)
  }

  /** Asks a question about the selection. Its answer is no where the caret doesn't show. */
  asks(test: SelectionTest, from: number, to: number): boolean {
    this.asked.push(new AskedTest(test).range(from, to))
    return this.tests.focused && test(this.state.selection, from, to)
  }

  /** Whether a block is a paragraph that begins so. Few do: reading each of them whole takes long in a long text. */
  isParagraphWith(sign: string, {type, from}: IndexedBlock): boolean {
    return type === "paragraph" && this.state.sliceDoc(from, from + sign.length) === sign
  }

  /** How many numbered equations stand above a formula. Nothing for one that has no numbers. */
  countEquations(language: string, code: string): number {
    const count = isMathLanguage(language) ? countEquations(code) : 0
    this.equations += count
    return count && this.equations - count
  }

  /** Whether a block stays text: its source was asked for, or an input method is composing in it. */
  showsSource({from, to}: IndexedBlock): boolean {
    return this.tests.inSource(from, to) || (isComposing(this.state) && this.tests.touched(from, to))
  }

  get result(): BlockDecorations {
    return {decorations: this.list.toSet(), asked: askedTests(this.asked)}
  }
}

/** Decorates a block if it is of the kind. Answers false to leave it to the kinds after it. */
export type BlockKind = (pass: BlockPass, block: IndexedBlock) => boolean
