import {Language, LanguageSupport} from "@codemirror/language"
import {
  type Input,
  NodeProp,
  NodeType,
  Parser,
  type PartialParse,
  type SyntaxNode,
  Tree,
  TreeFragment,
} from "@lezer/common"
import {type Block, blockAfter, blockBefore, collectBlocks, type Piece, type Range} from "./top-blocks"

function lineStart(input: Input, position: number): number {
  for (let end = position, size = 64; end > 0; size *= 4) {
    const start = Math.max(0, end - size)
    const lineBreak = input.read(start, end).lastIndexOf("\n")
    if (lineBreak >= 0) return start + lineBreak + 1
    end = start
  }
  return 0
}

function lineEnd(input: Input, position: number): number {
  for (let start = position, size = 256; start < input.length; size *= 4) {
    const end = Math.min(input.length, start + size)
    const lineBreak = input.read(start, end).indexOf("\n")
    if (lineBreak >= 0) return start + lineBreak
    start = end
  }
  return input.length
}

const firstStep = 2000
const largestStep = 64_000
/** Milliseconds for which a key may wait for its block to be read. */
const longestWait = 100

interface Step extends Range {
  parse: PartialParse
}

/**
 * Parses a document some blocks at a time and takes over whole stretches of earlier trees in one go. So an edit costs
 * no more in a long document than in a short one, and a parse that is interrupted keeps what it has.
 */
class BlockwiseParse implements PartialParse {
  stoppedAt: number | null = null
  /** The blocks up to here are known; a block or a blank line starts here. */
  parsedPos = 0
  private readonly pieces: Piece[] = []
  private topType = NodeType.none
  private size = firstStep
  private step?: Step
  /** What may be taken over within a block. */
  private readonly innerFragments: readonly TreeFragment[]

  constructor(
    private readonly parser: Parser,
    private readonly input: Input,
    private readonly fragments: readonly TreeFragment[],
  ) {
    this.innerFragments = fragments.flatMap(fragment => keepWholeLines(keepItems(fragment), input))
    if (!fragments[0]?.openStart) this.reuse()
  }

  stopAt(position: number) {
    this.stoppedAt = position
  }

  advance(): Tree | null {
    if (this.parsedPos >= (this.stoppedAt ?? this.input.length)) return this.finish()
    this.step ??= this.startStep()
    let tree = this.step.parse.advance()
    // What was just edited is read in one go where that can be: until it has a tree it would show as source.
    const latest = Date.now() + longestWait
    while (!tree && this.size === firstStep && Date.now() < latest) tree = this.step.parse.advance()
    if (tree) {
      this.take(tree, this.step)
      this.step = undefined
    }
    return null
  }

  /** The earlier tree that holds for the text right behind a position, or else for the text after it. */
  private fragmentAfter(position: number) {
    return this.fragments.find(({to}) => to > position)
  }

  /** Takes over what follows in an earlier tree, in which a block starts here too. */
  private reuse() {
    const fragment = this.fragmentAfter(this.parsedPos)
    if (!fragment || fragment.from > this.parsedPos) return
    const {tree, offset} = fragment
    const from = this.parsedPos + offset
    let to = Number.POSITIVE_INFINITY
    if (fragment.openEnd || fragment.to < this.input.length) {
      // What changes behind a block may reach back into it, and in a table's second line into the line before.
      const touched = blockBefore(tree, 0, fragment.to + offset)
      const last = touched && blockBefore(tree, 0, touched.from - 1)
      if (!last) return
      to = this.isClosed(last, touched.from, offset) ? touched.from : last.from
      if (to <= from) return
    }
    this.add(tree, -offset, {from, to})
    this.parsedPos = to < Number.POSITIVE_INFINITY ? lineStart(this.input, to - offset) : this.input.length
  }

  /** A paragraph ends for good at a blank line. It may be very long: a picture can stand in it as text. */
  private isClosed({name, to}: Block, next: number, offset: number) {
    return name === "Paragraph" && /\n[ \t]*\n/.test(this.input.read(to - offset, next - offset))
  }

  private add(tree: Tree, at: number, range: Range) {
    const found: Piece[] = []
    collectBlocks(tree, 0, range, found)
    for (const piece of found) this.pieces.push({tree: piece.tree, from: piece.from + at})
    this.topType = tree.type
  }

  /** Starts to parse the text up to where an earlier tree may go on, or else a part of it. */
  private startStep(): Step {
    const from = this.parsedPos
    let to = from + this.size
    const fragment = this.fragmentAfter(from)
    if (fragment && fragment.from < from + largestStep) {
      const {tree, offset} = fragment
      const next = blockAfter(tree, 0, Math.max(fragment.from, from) + 1 + offset)
      const end = next && (blockAfter(tree, 0, next.to + 1) ?? next).to - offset
      if (end && (this.size === firstStep || end > to)) to = end
    }
    to = lineEnd(this.input, Math.min(to, this.input.length))
    // Only what follows a block tells that it is whole; behind a long line that has to be read too.
    if (to > from + 2 * this.size) to = lineEnd(this.input, Math.min(to + firstStep, this.input.length))
    return {from, to, parse: this.parser.startParse(this.input, this.innerFragments, [{from, to}])}
  }

  private take(tree: Tree, {from, to}: Range) {
    const isEnd = to >= this.input.length
    const meeting = this.findMeeting(tree, from)
    // The last block may go on behind the part that was parsed.
    const end = meeting ?? (isEnd ? Number.POSITIVE_INFINITY : blockBefore(tree, 0, tree.length)?.from)
    const next =
      end === undefined
        ? to + 1
        : end < Number.POSITIVE_INFINITY
          ? lineStart(this.input, from + end)
          : this.input.length
    if (next <= from && !isEnd) {
      this.size *= 4
      return
    }
    this.add(tree, from, {from: 0, to: end ?? 0})
    this.parsedPos = next
    if (meeting !== undefined) this.reuse()
    this.size = meeting === undefined ? Math.min(largestStep, this.size * 4) : firstStep
  }

  /** Where in a newly parsed tree a block starts that starts in an earlier tree too: from there on they agree. */
  private findMeeting(tree: Tree, from: number): number | undefined {
    const fragment = this.fragmentAfter(from)
    if (!fragment) return
    const start = Math.max(fragment.from, from)
    for (
      let block = blockAfter(tree, 0, start + 1 - from);
      block;
      block = blockAfter(tree, 0, block.from + 1)
    ) {
      const position = from + block.from
      if (position >= fragment.to) return
      const old = blockAfter(fragment.tree, 0, position + fragment.offset)
      // The line break before it is old as well: the line may have begun with other blanks.
      if (old?.from === position + fragment.offset && lineStart(this.input, position) > start)
        return block.from
    }
  }

  private finish(): Tree {
    const {pieces, topType, parsedPos} = this
    if (topType === NodeType.none) return Tree.empty
    const props = [[NodeProp.contextHash, pieces[0]?.tree.prop(NodeProp.contextHash)]] as [
      NodeProp<number>,
      number,
    ][]
    return new Tree(
      topType,
      pieces.map(({tree}) => tree),
      pieces.map(({from}) => from),
      parsedPos,
    ).balance({
      makeTree: (children, positions, length) => new Tree(NodeType.none, children, positions, length, props),
    })
  }
}

/**
 * In a list, an edit may reach back into the item before it, but no further. The framework would read all from the last
 * blank line on anew, which a list may not have.
 */
function keepItems(fragment: TreeFragment): TreeFragment {
  const {from, to, tree, offset, openStart, openEnd} = fragment
  if (!openEnd) return fragment
  for (let node: SyntaxNode | null = tree.resolve(to + offset, -1); node; node = node.parent) {
    const before = node.name === "ListItem" ? node.prevSibling : null
    if (before && before.from - offset > from)
      return new TreeFragment(from, before.from - offset, tree, offset, openStart)
  }
  return fragment
}

/**
 * What is left of an edited line may mean something else now: "-" begins a list where it was too far from the line's start
 * before. The framework would take it over if nothing but blanks stands before it.
 */
function keepWholeLines(fragment: TreeFragment, input: Input): TreeFragment[] {
  const {from, to, tree, offset, openStart, openEnd} = fragment
  if (!openStart) return [fragment]
  const start = lineEnd(input, from)
  return start < to ? [new TreeFragment(start, to, tree, offset, openStart, openEnd)] : []
}

/**
 * The framework takes the last block of a parse for unfinished that was only asked for the visible part, and would have
 * it read anew: with a long list all of the document. A tree that reaches the document's end is whole.
 */
const closeWholeTrees = (fragments: readonly TreeFragment[], length: number) =>
  fragments.map(fragment => {
    const {from, to, tree, offset, openStart, openEnd} = fragment
    const isWhole = openEnd && to === length && to + offset === tree.length
    return isWhole ? new TreeFragment(from, to, tree, offset, openStart) : fragment
  })

class BlockwiseParser extends Parser {
  constructor(private readonly inner: Parser) {
    super()
  }

  createParse(input: Input, fragments: readonly TreeFragment[], ranges: readonly Range[]): PartialParse {
    const isWhole = ranges.length === 1 && ranges[0]!.from === 0 && ranges[0]!.to === input.length
    return isWhole && input.length
      ? new BlockwiseParse(this.inner, input, closeWholeTrees(fragments, input.length))
      : this.inner.startParse(input, fragments, ranges)
  }
}

/** Makes a Markdown language parse long documents as fast as short ones. */
export const withBlockwiseParsing = ({language, support}: LanguageSupport) =>
  new LanguageSupport(
    new Language(language.data, new BlockwiseParser(language.parser), [], language.name),
    support,
  )
