/*
 * Runs the file text that an editor state keeps through edits, undo, redo, synchronisation and raw
 * edits, and checks its line breaks and byte order mark. File holds a state without a view, and
 * beside it a plain string that is changed with the output of rawChanges. The two are computed in
 * different ways, so comparing them also reveals an offset that is wrong in the reported changes
 * alone. Fixed scenarios come first, then a repeatable random walk over the same operations.
 */
import {history, redo, undo} from "@codemirror/commands"
import {EditorState, Text, type TransactionSpec} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import {applyDocumentChanges} from "../../../packages/core/documents"
import {
  applyRawEdits,
  lineSeparatorHistory,
  RawText,
  rawChanges,
  rawTextField,
  replaceRawText,
  setLineSeparators,
  synchronization,
} from "."

/** An editor without a view, beside a copy of the file that only gets the reported changes. */
class File {
  state: EditorState
  copy: string

  constructor(raw: string) {
    const text = RawText.read(raw)
    this.copy = raw
    // The field has to start from the text that was read. Its own create sees just the document,
    // in which each break is a line feed and the mark is gone.
    this.state = EditorState.create({
      doc: text.doc,
      extensions: [rawTextField.init(() => text), history(), lineSeparatorHistory],
    })
  }

  dispatch = (...specs: TransactionSpec[]) => {
    const transaction = this.state.update(...specs)
    // Such a transaction may change nothing in the document, as when CR LF becomes LF throughout,
    // so the copy takes the new file text whole instead of reported changes.
    const replaced = transaction.effects.find(effect => effect.is(replaceRawText))
    if (replaced) this.copy = replaced.value.raw
    else if (transaction.docChanged) this.copy = applyDocumentChanges(this.copy, [rawChanges(transaction)])
    this.state = transaction.state
  }

  change = (from: number, to: number, insert = "") => this.dispatch({changes: {from, to, insert}})
  undo = () => undo({state: this.state, dispatch: transaction => this.take(transaction)})
  redo = () => redo({state: this.state, dispatch: transaction => this.take(transaction)})

  /**
   * Undo and redo hand over a finished transaction, so it is applied as it is and not built again
   * from specs as in dispatch.
   */
  private take(transaction: ReturnType<EditorState["update"]>) {
    this.copy = applyDocumentChanges(this.copy, [rawChanges(transaction)])
    this.state = transaction.state
  }

  synchronize(raw: string) {
    // Undefined when the file text is already the same, and then the state stays as it is.
    const transaction = synchronization(this.state, raw)
    if (transaction) this.dispatch(transaction)
  }

  get raw() {
    return this.state.field(rawTextField).raw
  }
}

describe("a file's line breaks", () => {
  // Columns are the raw text, one code a break, the usual ending, and the ending if there is one
  // kind only. Both mixed rows hold one break of each of two kinds, and the ending expected is
  // that of the first.
  it.each([
    ["", "", "\n", "\n"],
    ["a\r\nb\nc", "cn", "\r\n", undefined],
    ["a\n\rb", "nr", "\n", undefined],
    ["a\r\nb\r\n", "cc", "\r\n", "\r\n"],
    ["a\rb", "r", "\r", "\r"],
  ])("are read from %j", (raw, separators, eol, uniformEol) => {
    const text = RawText.read(raw)
    expect(text).toMatchObject({separators, eol, uniformEol, text: raw.replace(/\r\n?/g, "\n")})
    expect(new RawText(text.doc, {eol: text.eol, record: separators}).raw).toBe(raw)
  })

  // The last separator is three breaks, LF, CR LF and CR, so it leaves two empty lines behind each
  // line of text.
  it.each(["\n", "\r\n", "\r", "\n\r\n\r"])("%j parts the lines of a long text", lineBreak => {
    const raw = `a line of the file${lineBreak}`.repeat(10_000)
    expect(RawText.read(raw).doc.eq(Text.of(raw.split(/\r\n?|\n/)))).toBe(true)
  })

  // Positions count a break as one character. In the third row, deleting "b" would leave CR and LF
  // side by side, to be read as one break, so the codes "rn" become "cn". In the last row the
  // inserted break is the one that changes, and "rnnn" becomes "rcnn".
  it.each([
    ["the usual kind for a new one", "a\r\nb\nc\r\nd", 1, 1, "\n", "a\r\n\r\nb\nc\r\nd"],
    ["the rest when one is deleted", "a\r\nb\nc\rd", 3, 4, "", "a\r\nbc\rd"],
    ["an empty line between CR and LF", "a\rb\nc", 2, 3, "", "a\r\n\nc"],
    ["an empty line typed behind a CR", "a\rb\nc\nd", 2, 2, "\n", "a\r\r\nb\nc\nd"],
  ])("keep %s", (_name, raw, from, to, insert, expected) => {
    const file = new File(raw)
    file.change(from, to, insert)
    expect([file.raw, file.copy]).toEqual([expected, expected])
  })

  it("come back with undo where an emptied line has parted a CR from an LF", () => {
    const file = new File("a\rbd\nc")
    // Deletes "d", then "b". The second step empties the line and turns the CR into CR LF. No
    // break is removed, so the history joins both steps and one undo restores them.
    for (const to of [4, 3]) file.change(to - 1, to)
    expect(file.raw).toBe("a\r\n\nc")
    file.undo()
    expect([file.raw, file.copy]).toEqual(Array(2).fill("a\rbd\nc"))
    // Redo parts the CR again and has to record that anew, or the second undo would leave CR LF.
    file.redo()
    file.undo()
    expect(file.raw).toBe("a\rbd\nc")
  })

  it("come back with undo after the file has changed underneath", () => {
    const file = new File("a\r\nb\nc\r\nd")
    // Removes breaks with the codes "cnc", remembered as " n " since CR LF is usual here. Undo
    // matches them by order, so the two lines that arrive in front don't disturb them.
    file.change(1, 6)
    expect(file.raw).toBe("ad")
    file.synchronize("x\r\nx\r\nad")
    file.undo()
    expect([file.raw, file.copy]).toEqual(Array(2).fill("x\r\nx\r\na\r\nb\nc\r\nd"))
  })
})

it("keeps a byte order mark in front of the text", () => {
  const file = new File("\ufeffa\r\nb")
  expect(file.state.doc.toString()).toBe("a\nb")
  // Position 0 of the document is offset 1 in the file, behind the mark.
  file.change(0, 0, "# ")
  expect([file.raw, file.copy]).toEqual(Array(2).fill("\ufeff# a\r\nb"))
  // The characters stay the same here and only the mark goes.
  file.synchronize("# a\r\nb")
  expect(file.raw).toBe("# a\r\nb")
})

describe("edits with line breaks of their own", () => {
  const edit = (raw: string, ...edits: [from: number, to: number, insert: string][]) => {
    const file = new File(raw)
    const {changes, after, separators} = applyRawEdits(
      file.state,
      edits.map(([from, to, insert]) => ({from, to, insert})),
    )
    // The changes carry line feeds only, so the kinds must travel in the same transaction.
    file.dispatch({changes, effects: setLineSeparators.of(separators)})
    expect([file.raw, file.copy]).toEqual([after, after])
    return {file, after, changes}
  }

  it("may join with the breaks beside them", () => {
    const {after, changes} = edit("a\rb", [2, 2, "\n"])
    expect(after).toBe("a\r\nb")
    // The LF joins the CR before it into one break, so the document keeps its three characters
    // while the file gains one.
    expect(changes.length).toBe(changes.newLength)
  })

  it("can be undone and redone", () => {
    // The usual ending remains LF after this edit, so redo gets its CR LF breaks from the
    // remembered codes.
    const {file, after} = edit("a\nb\nc", [1, 1, "\r\nx\r\n"], [5, 5, "\r\n"])
    file.undo()
    expect([file.raw, file.copy]).toEqual(["a\nb\nc", "a\nb\nc"])
    file.redo()
    expect([file.raw, file.copy]).toEqual([after, after])
  })

  // Each edit is widened by one character on both sides. Inserts at 2 and 4 give 1 to 3 and 3 to
  // 5, which touch and merge; inserts at 2 and 5 give 1 to 3 and 4 to 6, which stay apart.
  it.each([
    [2, 1],
    [3, 2],
  ])("%i characters apart make %i changes", (distance, count) => {
    let changed = 0
    edit("abcdefghij", [2, 2, "x"], [2 + distance, 2 + distance, "y"]).changes.iterChanges(() => changed++)
    expect(changed).toBe(count)
  })
})

it("keeps the reported changes exact over thousands of random edits", () => {
  // A fixed seed repeats the same walk on each run, so a failure can be reproduced.
  let seed = 7
  const random = (limit: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % limit
  }
  const pieces = ["\n", "a", "\n\n", "bc", "", "x\ny"]
  const rawPieces = ["\r\n", "\n", "\r", "a", "\r\rb", "\n\r\n"]
  const pick = (from: string[]) => from[random(from.length)]!
  for (let round = 0; round < 60; round++) {
    // Synchronised texts below have no mark, so a round that starts with one loses it at the first
    // synchronisation.
    const mark = round % 2 ? "\ufeff" : ""
    const file = new File(mark + Array.from({length: random(12)}, () => pick(rawPieces)).join(""))
    for (let step = 0; step < 60; step++) {
      const {length} = file.state.doc
      const [a, b] = [random(length + 1), random(length + 1)]
      // Orders the two positions and limits the range to three characters: 9 and 2 give 2 to 5.
      const [from, to] = [Math.min(a, b), Math.min(Math.max(a, b), Math.min(a, b) + 3)]
      const action = random(10)
      if (action < 5) file.change(from, to, pick(pieces))
      else if (action < 7) file.undo()
      else if (action < 8) file.redo()
      else if (action < 9) {
        const edits = [{from, to, insert: pick(rawPieces)}]
        const {changes, after, separators} = applyRawEdits(file.state, edits)
        file.dispatch({changes, effects: setLineSeparators.of(separators)})
        expect(file.raw).toBe(after)
      } else file.synchronize(Array.from({length: random(12)}, () => pick(rawPieces)).join(""))
      expect(file.copy).toBe(file.raw)
      // Reading the file again must give the same lines, which fails if a CR and an LF have met
      // unnoticed.
      expect(RawText.read(file.raw).text).toBe(file.state.doc.toString())
    }
  }
})
