import type {Input, PartialParse} from "@lezer/common"
import type {BlockContext, Line, MarkdownConfig} from "@lezer/markdown"
import {type FrontMatterRange, isClosingLine, isOpeningLine} from "./range"

/** The lines of a parser's input without their line breaks. */
function* inputLines(input: Input): Generator<{text: string; from: number}> {
  let text = ""
  let from = 0
  const line = () => ({text: text.replace(/\r$/, ""), from})
  for (let at = 0; at < input.length; ) {
    const chunk = input.chunk(at)
    let start = 0
    for (let end = chunk.indexOf("\n"); end >= 0; end = chunk.indexOf("\n", start)) {
      text += chunk.slice(start, end)
      yield line()
      text = ""
      start = end + 1
      from = at + start
    }
    text += chunk.slice(start)
    at += chunk.length
  }
  yield line()
}

/** The front matter that a parser's input begins with. Reads no further than to its end. */
export function scanFrontMatterInput(input: Input): FrontMatterRange | undefined {
  if (!/^\ufeff?---/.test(input.read(0, Math.min(4, input.length)))) return
  let endLine = 0
  let bodyFrom = 0
  for (const {text, from} of inputLines(input)) {
    endLine++
    if (endLine === 1) {
      if (!isOpeningLine(text)) return
    } else {
      if (endLine === 2) bodyFrom = from
      if (isClosingLine(text)) return {from: 0, to: from + text.length, bodyFrom, bodyTo: from, endLine}
    }
  }
}

/** What the parse that is advancing reads: block parsers see single lines only. */
let currentInput: Input | undefined

const known = new WeakMap<Input, FrontMatterRange | null>()

function currentRange(): FrontMatterRange | null {
  if (!currentInput) return null
  let range = known.get(currentInput)
  if (range === undefined) known.set(currentInput, (range = scanFrontMatterInput(currentInput) ?? null))
  return range
}

/** Passes a parse on, with its input at hand while it advances. */
const withInput = (parse: PartialParse, input: Input): PartialParse => ({
  advance() {
    const outer = currentInput
    currentInput = input
    try {
      return parse.advance()
    } finally {
      currentInput = outer
    }
  },
  get parsedPos() {
    return parse.parsedPos
  },
  get stoppedAt() {
    return parse.stoppedAt
  },
  stopAt: position => parse.stopAt(position),
})

function parseFrontMatterBlock(context: BlockContext, line: Line): boolean {
  if (context.lineStart !== 0 || context.depth > 1 || !isOpeningLine(line.text)) return false
  const range = currentRange()
  if (!range) return false
  for (let count = 0; count < range.endLine; count++) context.nextLine()
  context.addElement(context.elt("FrontMatter", 0, range.to))
  return true
}

/** Adds front matter to the editor's syntax tree, as one `FrontMatter` node. */
export const frontMatterSyntax: MarkdownConfig = {
  defineNodes: [{name: "FrontMatter", block: true}],
  parseBlock: [{name: "FrontMatter", before: "HorizontalRule", parse: parseFrontMatterBlock}],
  wrap: withInput,
}
