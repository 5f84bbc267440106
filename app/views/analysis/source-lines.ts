interface SourceLine {
  /** Counted from 0. */
  index: number
  text: string
  /** Where it begins in the editor's text, in which each line break is one character. */
  from: number
  /** Whether it belongs to a fenced block, whose first and last lines do. */
  isCode: boolean
}

/** A fence of backticks has none behind them: that would be code within a line. */
const opening = /^\s*(`{3,}(?!.*`)|~{3,})/
const closing = /^\s*(`{3,}|~{3,})\s*$/

/** The lines of a Markdown source, read without a parser, which takes too long for what follows typing. */
export function* sourceLines(source: string): Generator<SourceLine> {
  /** The run of characters that opened the fence around the present line. */
  let fence = ""
  let from = 0
  for (const [index, text] of source.split(/\r\n|\r|\n/).entries()) {
    const marker = (fence ? closing : opening).exec(text)?.[1] ?? ""
    yield {index, text, from, isCode: Boolean(fence || marker)}
    if (!fence) fence = marker
    else if (marker.length >= fence.length && marker[0] === fence[0]) fence = ""
    from += text.length + 1
  }
}
