/*
 * Checks that a flat block list becomes a numbered heading tree, and that an empty list gives the
 * bare root.
 */
import {expect, it} from "vitest"
import {buildEditorOutline, type EditorOutlineNode} from "./outline"

it("nests headings below the nearest one above of a lower level", () => {
  // The block at 20 has no level and is skipped; level 2 then closes level 3 and becomes 1.2.
  const blocks = [1, 3, undefined, 2, 1].map((level, index) => ({
    from: index * 10,
    level,
    heading: `H${level}`,
    tokens: [],
  }))
  const list = ({children}: EditorOutlineNode): unknown[] =>
    children.flatMap(node => [[node.text, node.id, node.prefix.join(".")], ...list(node)])
  expect(list(buildEditorOutline(blocks))).toEqual([
    ["H1", 0, "1"],
    ["H3", 10, "1.1"],
    ["H2", 30, "1.2"],
    ["H1", 40, "2"],
  ])
  expect(buildEditorOutline([])).toEqual({id: -1, level: 0, prefix: [], text: "ROOT", children: []})
})
