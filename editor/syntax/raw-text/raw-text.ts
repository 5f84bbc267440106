import {type ChangeSet, Text} from "@codemirror/state"
import {
  type BreakCode,
  codeOf,
  type LineBreaks,
  type LineEnding,
  readLineBreaks,
  splitLines,
  writeLineBreaks,
} from "./line-breaks"

const byteOrderMark = "\ufeff"

/** In the codes of restored line breaks: a break that takes the document's usual ending. */
export const usualBreak = " "

const countOf = (record: string, code: BreakCode, end: number) => {
  let count = 0
  for (let at = record.indexOf(code); at >= 0 && at < end; at = record.indexOf(code, at + 1)) count++
  return count
}

/**
 * A file's text: the document that the editor holds, with line feeds only and without a byte order mark, and the line
 * breaks and the mark that the file has.
 * Immutable. Offsets are those of the document, unless they are called raw.
 */
export class RawText {
  /** The line ending that new breaks get: the most frequent one. */
  readonly eol: LineEnding
  /** One code for each line break. Files usually hold one kind only; then there is no record to keep. */
  readonly record?: string
  private rawCache?: string
  private textCache?: string

  constructor(
    readonly doc: Text,
    {eol, record}: LineBreaks = {eol: "\n"},
    /** What the file has before its text: a byte order mark or nothing. */
    private readonly mark = "",
  ) {
    this.eol = eol
    this.record = record
  }

  static read(raw: string): RawText {
    const mark = raw.startsWith(byteOrderMark) ? byteOrderMark : ""
    const text = new RawText(Text.of(splitLines(raw.slice(mark.length))), readLineBreaks(raw), mark)
    text.rawCache = raw
    return text
  }

  /** The ending of all line breaks, when they are of one kind. */
  get uniformEol(): LineEnding | undefined {
    return this.record === undefined ? this.eol : undefined
  }

  /** The normalised text. */
  get text(): string {
    this.textCache ??= this.doc.toString()
    return this.textCache
  }

  /** The text as the file has it. */
  get raw(): string {
    this.rawCache ??= this.mark + this.slice(0, this.doc.length)
    return this.rawCache
  }

  /** One code a line break: "c" for CR LF, "r" for CR, "n" for LF. */
  get separators(): string {
    return this.record ?? codeOf[this.eol].repeat(this.doc.lines - 1)
  }

  /** The same text over another document object that holds the same characters. */
  withDocument(doc: Text): RawText {
    const text = new RawText(doc, this, this.mark)
    text.rawCache = this.rawCache
    text.textCache = this.textCache
    return text
  }

  withSeparators(doc: Text, separators: string): RawText {
    return new RawText(doc, {eol: this.eol, record: separators}, this.mark)
  }

  /** Where a position lies in the file's text. */
  rawOffset(position: number): number {
    const lineBreaks = () => this.doc.lineAt(position).number - 1
    const offset = position + this.mark.length
    if (this.record !== undefined) return offset + countOf(this.record, "c", lineBreaks())
    return this.eol === "\r\n" ? offset + lineBreaks() : offset
  }

  /** A part of the file's text. */
  slice(from: number, to: number): string {
    const text = this.doc.sliceString(from, to)
    if (this.record === undefined) return this.eol === "\n" ? text : text.replaceAll("\n", this.eol)
    return text.includes("\n") ? writeLineBreaks(text, this.separatorsIn(from, to)) : text
  }

  /** The codes of the line breaks in a range. */
  separatorsIn(from: number, to: number): string {
    const first = this.doc.lineAt(from).number - 1
    const last = this.doc.lineAt(to).number - 1
    return this.record?.slice(first, last) ?? codeOf[this.eol].repeat(last - first)
  }

  /**
   * The text after a change of the document. New line breaks take the usual ending, all others keep theirs.
   * @param restored the codes of all new breaks, in order, where they come back from the undo history
   * @param rejoined where in the new document a break stands that a CR was turned into, and that becomes one again
   */
  update(changes: ChangeSet, doc: Text, restored = "", rejoined: readonly number[] = []): RawText {
    if (this.record === undefined && !restored.trim()) return new RawText(doc, this, this.mark)
    const old = this.separators
    const usual = codeOf[this.eol]
    let record = ""
    let copied = 0
    let used = 0
    const insertions: InsertedBreaks[] = []
    changes.iterChanges((fromA, toA, _fromB, _toB, {lines}) => {
      record += old.slice(copied, this.doc.lineAt(fromA).number - 1)
      copied = this.doc.lineAt(toA).number - 1
      const codes = restored.slice(used, (used += lines - 1)).padEnd(lines - 1, usualBreak)
      insertions.push({first: record.length, count: codes.length})
      record += codes.replaceAll(usualBreak, usual)
    })
    record += old.slice(copied)
    for (const position of rejoined) {
      const at = doc.lineAt(position).number - 1
      if (record[at] === "c") record = `${record.slice(0, at)}r${record.slice(at + 1)}`
    }
    const parted = partLineBreaks(doc, record, insertions)
    return new RawText(doc, {eol: this.eol, record: parted}, this.mark)
  }
}

/** Where in a document single CRs stand that a change turns into CR LF, as it empties the line between them and an LF. */
export function partedReturns({doc, record}: RawText, changes: ChangeSet): number[] {
  const parted: number[] = []
  if (record)
    changes.iterChanges((from, to, _fromB, _toB, {length}) => {
      const [first, last] = [doc.lineAt(from), doc.lineAt(to)]
      const isEmptied = from === first.from && to === last.to && !length
      if (isEmptied && record[first.number - 2] === "r" && record[last.number - 1] === "n")
        parted.push(first.from - 1)
    })
  return parted
}

/** The line breaks that a change inserted, as a range of the record. */
interface InsertedBreaks {
  first: number
  count: number
}

/**
 * Keeps a CR apart from an LF that has come to stand right behind it: read again, the two would be one line break,
 * and an empty line lost. The inserted one of them, or else the former, becomes CR LF.
 */
function partLineBreaks(doc: Text, record: string, insertions: readonly InsertedBreaks[]): string {
  let parted = record
  for (const {first, count} of insertions)
    for (
      let at = parted.indexOf("rn", first - 1);
      at >= 0 && at < first + count;
      at = parted.indexOf("rn", at + 1)
    ) {
      if (doc.line(at + 2).length) continue
      const changed = at + 1 < first + count ? at + 1 : at
      parted = `${parted.slice(0, changed)}c${parted.slice(changed + 1)}`
    }
  return parted
}
