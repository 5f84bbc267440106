import type {EditorView} from "@codemirror/view"
import {IterMode, type SyntaxNode, type Tree} from "@lezer/common"
import type {EditorContext} from "../../../context"
import {isSyntaxEnabled, type SyntaxItem} from "../../../markdown"
import type {MarkdownIndex} from "../../../markdown/block-index/records"
import {outward, type TextRange} from "../../../syntax"
import type {LineLayout} from "../../layout"
import type {DecorationList} from "../decoration-list"
import {ReplacedRanges} from "../replaced-ranges"
import {type RenderCache, renderCacheOf} from "./render-cache"

/** The Markdown tree alone, without the trees of code and HTML in it. */
export const markdownOnly = IterMode.IgnoreMounts | IterMode.IgnoreOverlays

/** Inline constructs that show their source as a whole while the caret touches them. */
export const INLINE_FORMAT_NODES: ReadonlySet<string> = new Set([
  "StrongEmphasis",
  "Emphasis",
  "Highlight",
  "Strikethrough",
  "InlineCode",
  "Subscript",
  "Superscript",
  "Link",
  "Image",
  "Autolink",
])

/** A line of the document, or of a very long one the part that is visible. */
export interface VisibleLine extends TextRange {
  number: number
  text: string
}

export interface NamedRange extends TextRange {
  name: string
}

const raw = /^(?:InlineCode|InlineMath|FencedCode|CodeBlock)$/
const literalNodes = /^(?:Inline(?:Code|Math)|FencedCode|CodeBlock|Link|Image|HTMLTag)$/
const markChild = /Mark$|^URL$|^CodeInfo$/

/** Decorating the visible lines once. The steps share what they have found so far. */
export class InlinePass {
  readonly state = this.view.state
  readonly tests = this.list.tests
  readonly cache: RenderCache
  /** Constructs around the caret: what lies inside one is shown as source with it. */
  readonly active: TextRange[] = []
  /** Wiki links, whose text means nothing else. */
  readonly claimed = new ReplacedRanges()
  /** HTML elements that reach over a line's end. */
  readonly multilineElements: TextRange[] = []
  /** Numbers of the code lines that are done. */
  readonly decoratedLines = new Set<number>()
  /** How many formulas are drawn. */
  formulas = 0
  layout: LineLayout = {ranges: [], markers: new Map(), atomic: [], alerts: new Map()}

  constructor(
    readonly editor: EditorContext,
    readonly view: EditorView,
    readonly tree: Tree,
    readonly list: DecorationList,
    /** The widened visible ranges, and their lines. */
    readonly ranges: readonly TextRange[],
    readonly lines: readonly VisibleLine[],
    /** The index of the whole document, as far as it is there. */
    readonly document: MarkdownIndex | undefined,
  ) {
    this.cache = renderCacheOf(editor, document)
  }

  enabled(item: SyntaxItem<"extended">) {
    return isSyntaxEnabled(this.editor.syntaxOptions, "extended", item)
  }

  text({from, to}: TextRange) {
    return this.state.sliceDoc(from, to)
  }

  isActive(from: number, to: number) {
    return this.active.some(range => range.from <= from && range.to >= to)
  }

  isClaimed(from: number, to = from + 1) {
    return this.claimed.covers(from, to)
  }

  isCovered(from: number, to: number) {
    return this.list.replaced.covers(from, to)
  }

  /** Whether a construct shows its source: since the caret is in it or around it, or since its block does. */
  isShown(from: number, to: number) {
    return this.isActive(from, to) || this.tests.inSource(from, to)
  }

  /** Whether the marks of a node show. */
  isRevealed(node: SyntaxNode): boolean {
    return INLINE_FORMAT_NODES.has(node.name) ? this.isActive(node.from, node.to) : this.hasCaretAtMark(node)
  }

  private hasCaretAtMark(node: SyntaxNode) {
    for (let child = node.firstChild; child; child = child.nextSibling)
      if (markChild.test(child.name) && this.tests.caretAt(child.from, child.to)) return true
    return false
  }

  /** The outermost nodes of a line whose text isn't searched for further syntax. */
  literalsOn(line: TextRange): NamedRange[] {
    const found: NamedRange[] = []
    this.tree.iterate({
      from: line.from,
      to: line.to,
      mode: markdownOnly,
      enter: ({name, from, to}) => {
        if (!literalNodes.test(name)) return
        const isWikiLink = /^!?\[\[/.test(this.state.sliceDoc(from, from + 3))
        if (!((name === "Link" || name === "Image") && isWikiLink)) found.push({name, from, to})
        return false
      },
    })
    return found
  }

  /** Whether a position lies in code or a formula, where no sign marks anything. */
  isInsideRaw(position: number) {
    return [...outward(this.tree.resolve(position, 1))].some(({name}) => raw.test(name))
  }
}
