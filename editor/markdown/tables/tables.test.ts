// @vitest-environment jsdom
import {describe, expect, it} from "vitest"
import {MarkdownParser} from "../parser"
import {
  type EditedTable,
  readCellText,
  readHtmlTable,
  readTable,
  type TableModel,
  tableAsHtml,
  tableAsMarkdown,
  writeCellText,
} from "."
import {splitPipeRow, writePipeRow} from "./pipe-rows"

/**
 * All the tests share this parser, so what a cell shows and what parser.inline gives for the same
 * text follow the same rules.
 */
const parser = new MarkdownParser()
/**
 * The model's readCell only notes a source, and render is what puts its HTML into the cell. The
 * tests that compare textContent rely on this second step.
 */
function open(source: string): EditedTable {
  const table = readTable(source, parser)
  for (const cell of table.grid.cells) table.render(cell)
  return table
}
/**
 * Positions count over spans, as in the grid. The grid is taken from the model at each call,
 * because every restructuring forgets the old one.
 */
const cellAt = ({grid}: TableModel, row: number, column: number) => grid.at(row, column)!
const lines = (...rows: string[]) => rows.join("\n")

describe("a pipe row", () => {
  it("is rendered with the cells that it has in the editor", () => {
    // Each of the three cells holds a pipe that must not part it: bare in code, escaped in code,
    // and inside a wiki link.
    const row = "| `a|b` | `c\\|d` | [[e|f]] |"
    expect(splitPipeRow(row)).toHaveLength(3)
    // The same row serves as head and body. Head cells are th, so three td come from the body
    // alone, while the two code cells show up twice, without the backslash.
    const html = parser.html(`${row}\n| --- | --- | --- |\n${row}`)
    expect(html.match(/<td>/g)).toHaveLength(3)
    expect(html.match(/(?<=<code>).*?(?=<\/code>)/g)).toEqual(["a|b", "c|d", "a|b", "c|d"])
  })

  // Cells come out trimmed but otherwise as written, backslashes included. The outer pipes may be
  // missing, a lone backtick guards nothing, and an escaped pipe at the end is text, not the
  // closing one.
  it.each([
    ["| a | b |", ["a", "b"]],
    ["a|b", ["a", "b"]],
    ["| a \\| b | [[x|y]] | `c|d` |", ["a \\| b", "[[x|y]]", "`c|d`"]],
    ["| a ` b | c |", ["a ` b", "c"]],
    ["| a \\|", ["a \\|"]],
  ])("%s", (row, cells) => expect(splitPipeRow(row)).toEqual(cells))

  // Some texts are harmless alone but not side by side: "[[a|b" and "c]]", written plainly, would
  // make one link across the border, and two lone backticks would make one code span.
  it.each([
    [["a|b", "[[x|y]]", "`c|d`"]],
    [["[[a|b", "c]]"]],
    [["a `", "b ` c"]],
    [["`a\\|b`", "\\| c", "d\\\\"]],
  ])("keeps %j in cells of their own", texts => {
    const row = writePipeRow(texts)
    // Only the number of cells is compared here, since writing may add escapes. Whether the
    // content survived is judged below by the text that is shown.
    expect(splitPipeRow(row)).toHaveLength(texts.length)
    const [head] = open(lines(row, writePipeRow(texts.map(() => "---")))).grid.rows
    const shown = texts.map(text => new DOMParser().parseFromString(parser.inline(text), "text/html").body)
    expect(Array.from(head!.cells, cell => cell.textContent)).toEqual(
      shown.map(({textContent}) => textContent),
    )
  })
})

// Reading and writing must undo each other exactly. So the two spellings of a line break,
// paragraphs, an empty paragraph and a break inside code must all stay distinguishable in the text
// between.
it.each(["a<br>b", "a<br />b", "`<br>`", "<p>a</p><p>b<br>c</p>", "<p></p>", "a <b>c</b>"])(
  "reads the line breaks of %s and writes them again",
  source => expect(writeCellText(readCellText(source))).toBe(source),
)

/**
 * Three grid rows by two columns: the delimiter line is no row, so "| 1 | 2 |" has index 1. The
 * differing delimiters show whether an alignment travels with its column.
 */
const table = lines("| a | b |", "| - | :-: |", "| 1 | 2 |", "| 3 | 4 |")

describe("a pipe table", () => {
  const change = (source: string, edit: (model: EditedTable) => void) => {
    const model = open(source)
    edit(model)
    return model.serialize()
  }

  it("stays as it was written until something changes", () => {
    // The tight spacing tells the two ways of serializing apart: an untouched table gives back its
    // text, while one changed cell has every row written anew with padding.
    const source = "|a|b|\n|-|:-:|\n|1|2|"
    expect(change(source, () => {})).toBe(source)
    expect(change(source, model => model.setCell(cellAt(model, 1, 0), "x"))).toBe(
      lines("| a | b |", "| - | :-: |", "| x | 2 |"),
    )
  })

  // The delimiter line stays second even when a row comes above the head, and new columns get
  // "---". In the last case, two lines from row 2 and column 1 need max(3, 2 + 2) = 4 rows and
  // max(2, 1 + 2) = 3 columns; the shorter line leaves its last cell empty.
  it.each<[string, (model: EditedTable) => void, string[]]>([
    ["a row", model => model.insertRow(1), ["| a | b |", "| - | :-: |", "|  |  |", "| 1 | 2 |", "| 3 | 4 |"]],
    [
      "a row above the head",
      model => model.insertRow(0),
      ["|  |  |", "| - | :-: |", "| a | b |", "| 1 | 2 |", "| 3 | 4 |"],
    ],
    [
      "a column",
      model => model.insertColumn(1),
      ["| a |  | b |", "| - | --- | :-: |", "| 1 |  | 2 |", "| 3 |  | 4 |"],
    ],
    ["no column", model => model.deleteColumn(0), ["| b |", "| :-: |", "| 2 |", "| 4 |"]],
    [
      "rows in another order",
      model => model.moveRow(1, 1),
      ["| a | b |", "| - | :-: |", "| 3 | 4 |", "| 1 | 2 |"],
    ],
    [
      "columns in another order",
      model => model.moveColumn(0, 1),
      ["| b | a |", "| :-: | - |", "| 2 | 1 |", "| 4 | 3 |"],
    ],
    [
      "another alignment",
      model => model.align(0, "right"),
      ["| a | b |", "| ---: | :-: |", "| 1 | 2 |", "| 3 | 4 |"],
    ],
    [
      "another size",
      model => model.reshape(2, 4),
      ["| a | b |  |  |", "| - | :-: | --- | --- |", "| 1 | 2 |  |  |"],
    ],
    [
      "more cells than there were",
      model => model.fill({row: 2, column: 1}, [["x", "y"], ["z"]]),
      ["| a | b |  |", "| - | :-: | --- |", "| 1 | 2 |  |", "| 3 | x | y |", "|  | z |  |"],
    ],
  ])("gets %s", (_name, edit, rows) => expect(change(table, edit)).toBe(lines(...rows)))

  // The last list names the body rows, by their first cells, that must still be the same elements
  // afterwards. A row with one changed cell counts as new.
  it.each<[string, string[], string[]]>([
    ["a changed cell", ["| 1 | 2 |", "| x | 4 |"], ["1"]],
    ["a new row", ["| 1 | 2 |", "| x |", "| 3 | 4 |"], ["1", "3"]],
    ["a row less", ["| 3 | 4 |"], ["3"]],
    ["other rows", ["| x | y |"], []],
    ["another column", ["| 1 | 2 | 5 |", "| 3 | 4 |"], []],
  ])("reads another text with %s, and keeps the rows that it has", (_name, rows, kept) => {
    const source = lines("| a | b |", "| - | :-: |", ...rows)
    const model = open(table)
    const before = new Set(model.grid.rows)
    // An empty list of gone rows is still truthy, so the model is kept when rows were only added.
    // Only undefined leads to a table of its own, none of whose rows were there before.
    const reread = model.reread(source) ? model : open(source)
    expect(reread.serialize()).toBe(source)
    const same = reread.grid.rows.slice(1).filter(row => before.has(row))
    expect(same.map(({cells}) => cells[0]!.textContent)).toEqual(kept)
    reread.setCell(cellAt(reread, 0, 0), "z")
    // An edit after rereading must give what it gives in a freshly opened table, so nothing of the
    // former text may linger in the model.
    expect(reread.serialize()).toBe(change(source, fresh => fresh.setCell(cellAt(fresh, 0, 0), "z")))
  })

  it("keeps its head on top", () => {
    const model = open(table)
    // With three rows, index 0 is the head itself, 1 - 1 = 0 would take its place, and 1 + 1 = 2
    // is still below the height.
    expect([model.canMoveRow(0, 1), model.canMoveRow(1, -1), model.canMoveRow(1, 1)]).toEqual([
      false,
      false,
      true,
    ])
  })

  it("shows the cells that a short row lacks, and writes them once they hold something", () => {
    const short = lines("| a | b | c |", "| --- | --- | --- |", "| 1 |")
    // The pattern ends at the end of the text, so an empty cell written behind the last filled one
    // would fail it.
    expect(change(short, model => model.setCell(cellAt(model, 1, 0), "2"))).toMatch(/\| 2 \|$/)
    expect(change(short, model => model.setCell(cellAt(model, 1, 1), "2"))).toMatch(/\| 1 \| 2 \|$/)
  })
})

/**
 * The foot comes first in the text but last in the grid, one cell is never closed, one claims nine
 * rows though its body has a single one left, and one holds a table of its own.
 */
const html = `<!-- prices -->
<table class="x">
  <tfoot><tr><td>sum</td><td>3</td></tr></tfoot>
  <!-- the head -->
  <thead><tr><th colspan="2">head</th></tr></thead>
  <tbody><tr><td>a<td>unclosed</td></tr>
  <tr><td rowspan="9">b</td><td><table><tr><td>in</td></tr></table></td></tr></tbody>
</table> <!-- end -->`

describe("an HTML table", () => {
  it("is a block that holds nothing else", () => {
    expect(readHtmlTable(html)).toBeDefined()
    for (const other of [
      `${html} text`,
      "<table><tr><td>a</td></tr>",
      "<table><tr><td>a</td></tr></table><p>b</p>",
      "<table><tr>text<td>a</td></tr></table>",
      `<table>${'<tr><td rowspan="65534" colspan="1000">a</td></tr>'.repeat(101)}</table>`,
    ])
      expect(readHtmlTable(other), other.slice(0, 60)).toBeUndefined()
    // Alone, the cell's claim ends at the one row there is, which makes a grid of 1 by 1000.
    // Repeated 101 times, each cell is pushed beside those reaching down from above, for 101 by
    // 101000.
    expect(readHtmlTable('<table><tr><td rowspan="65534" colspan="1000">a</td></tr></table>')).toBeDefined()
  })

  it("changes only the text of the cell that is edited, wherever its row shows", () => {
    const model = open(html)
    expect(model.grid.rows.map(row => row.cells[0]!.textContent)).toEqual(["head", "a", "b", "sum"])
    model.setCell(cellAt(model, 3, 1), "4")
    expect(model.serialize()).toBe(html.replace("<td>3</td>", "<td>4</td>"))
    // A blank line ends an HTML block in Markdown, so the second line break has to be written as a
    // character reference.
    model.setCell(cellAt(model, 0, 0), "top\n\nmost")
    expect(model.serialize()).toBe(
      html.replace("<td>3</td>", "<td>4</td>").replace(">head<", ">top\n&#10;most<"),
    )
  })

  it("stays one block when rows go", () => {
    const model = open(html)
    model.deleteRow(1)
    // Row 1 is now the one that held "b", whose span reached past the rows there are.
    model.setCell(cellAt(model, 1, 0), "c")
    const written = model.serialize()
    expect(written).not.toMatch(/\n\s*\n/)
    expect(written).toMatch(/^<!-- prices -->\n<table class="x">[\s\S]*<\/table> <!-- end -->$/)
    expect(readHtmlTable(written)).toBeDefined()
    expect(open(written).grid.rows.map(row => row.cells[0]!.textContent)).toEqual(["head", "c", "sum"])
  })

  it("merges and splits whole cells", () => {
    const model = open(
      "<table><tr><td>a</td><td></td><td>c</td></tr><tr><td>b</td><td colspan=2>d</td></tr></table>",
    )
    // "d" covers columns 1 and 2, so a merge up to column 1 would cut it. Up to column 2 all cells
    // are whole; their sources are joined row by row, without the empty one.
    expect(() => model.merge({row: 0, column: 0}, {row: 1, column: 1})).toThrow("complete cells")
    model.merge({row: 0, column: 0}, {row: 1, column: 2})
    expect(model.serialize()).toBe(
      '<table><tbody><tr><td rowspan="2" colspan="3">a<br>c<br>b<br>d</td></tr><tr></tr></tbody></table>',
    )
    // Splitting gives single cells everywhere: "d" does not get its two columns back.
    model.split(cellAt(model, 0, 0))
    expect(model.grid.rows.map(row => row.cells.length)).toEqual([3, 3])
  })
})

// "b" covers rows 0 to 2 and columns 1 to 3 of a grid of four by four. Deleting two rows at once
// keeps 3 - 2 = 1 of its rows and moves it into the row of "d", just as two single deletions do.
it("cuts merged cells where rows and columns go, as many as there are", () => {
  const merged =
    "<table><tr><td>a</td><td rowspan=3 colspan=3>b</td></tr><tr><td>c</td></tr><tr><td>d</td></tr><tr><td>e</td></tr></table>"
  const change = (edit: (model: EditedTable) => void) => {
    const model = open(merged)
    edit(model)
    return model.serialize()
  }
  const one = change(model => {
    for (let count = 0; count < 2; count++) model.deleteRow(0)
    for (let count = 0; count < 2; count++) model.deleteColumn(1)
    for (let count = 0; count < 2; count++) model.insertRow(1)
  })
  const many = change(model => {
    model.deleteRow(0, 2)
    model.deleteColumn(1, 2)
    model.insertRow(1, 2)
  })
  expect(many).toBe(one)
  // Rows 2 and 3 go, of which "b" loses one and keeps two. Columns 2 and 3 go too, which leaves it
  // one.
  expect(change(model => model.reshape(2, 2))).toContain('<td rowspan="2" colspan="1">b</td>')
})

it("becomes HTML and Markdown again with its formulas, links and line breaks", () => {
  const source = lines("| $a^2$ | [[b\\|c]] [[d|e]] |", "| :---: | --- |", "| `f\\|g` | **h** \\* i<br>j |")
  const converted = tableAsHtml(open(source) as never, parser)
  // A pipe needs no escape in HTML, and the wiki link stays source text there, which is what lets
  // it come back unchanged.
  expect(converted).toContain("[[d|e]]")
  expect(tableAsMarkdown(open(converted) as never)).toBe(source)
  // Markdown cells hold no paragraphs, so the border between two becomes a line break, and the
  // first row serves as the head.
  const paragraphs = "<table><tr><td><p>a</p><p>b<br><br>c</p></td></tr></table>"
  expect(tableAsMarkdown(open(paragraphs) as never)).toBe(lines("| a<br>b<br><br>c |", "| --- |"))
})
