// What a reader sees of a note: its letters in order, each with the block that it stands in and how it looks there.
import type {EditorState} from "@codemirror/state"
import type {SyntaxNode} from "@lezer/common"
import {emptyMarksOf, nodeAt, outward} from "../../editor/syntax"
import {isLetter} from "./notes"

export interface Seen {
  letter: string
  position: number
  /** Where the innermost block begins: the same for letters of one block. */
  block: number
  /** Kind of that block, and the formats within it. */
  look: string
  /** The quotes and lists around it. */
  around: string
  /** Where the outermost block begins. */
  top: number
}

const leaf =
  /^(?:Paragraph|Task|ATXHeading\d|SetextHeading\d|FencedCode|CodeBlock|HTMLBlock|TableCell|FrontMatter|LinkReference)$/
const container = /^(?:Blockquote|BulletList|OrderedList|ListItem|Table|TableRow|TableHeader)$/
const hidden =
  /Mark$|^(?:URL|HTMLTag|TaskMarker|TableDelimiter|CodeInfo|LinkTitle|LinkLabel|HardBreak|Escape|HTMLBlock|Comment|InlineMath)$/
const format =
  /^(?:StrongEmphasis|Emphasis|Strikethrough|InlineCode|InlineMath|Link|Highlight|Subscript|Superscript)$/

/** They can be written with tags just as well, which leave no node: where they are lost, their marks show. */
const tagged = /^Su(?:b|per)script$/

function describe(node: SyntaxNode, state: EditorState) {
  let kind = ""
  const formats: string[] = []
  const around: string[] = []
  let block = node
  let top = node
  let isInside = false
  for (const current of outward(node)) {
    if (current.name === "Document") break
    top = current
    if (container.test(current.name)) around.unshift(current.name)
    else if (!isInside) {
      if (leaf.test(current.name)) {
        block = current
        isInside = true
        kind = current.name
      } else if (format.test(current.name) && !tagged.test(current.name)) formats.push(current.name)
    }
  }
  if (block.name === "FencedCode") kind += /^\$\$|.*/.exec(state.sliceDoc(block.from, block.from + 3))![0]
  // Bold italics look like italic bold text.
  return {
    block: block.from,
    look: [kind, ...formats.sort()].join(">"),
    around: around.join(">"),
    top: top.from,
  }
}

export function see(state: EditorState): Seen[] {
  const text = state.doc.toString()
  const seen: Seen[] = []
  for (let position = 0; position < text.length; position++) {
    const letter = text[position]!
    if (isLetter(letter)) seen.push({letter, position, ...describe(nodeAt(state, position, 1), state)})
  }
  return seen
}

/** The letters of each format and link around a position, from the inside out. */
export function formatsAround(state: EditorState, position: number): string[] {
  return [...outward(nodeAt(state, position, 1))]
    .filter(({name}) => format.test(name))
    .map(({from, to}) => [...state.sliceDoc(from, to)].filter(isLetter).join(""))
}

/** Whether a tag that formats text has lost the one at the other end. */
function isAlone({parent, from, to}: SyntaxNode, text: string) {
  const formats = (tag: {from: number; to: number}) => /^<\/?[bisu]>$/.test(text.slice(tag.from, tag.to))
  return formats({from, to}) && parent!.getChildren("HTMLTag").filter(formats).length % 2 > 0
}

/** Whether a format holds more than marks: letters, a picture, a formula or a sign. */
const hasContent = (source: string) => /\p{L}|!\[|[$\\`]/u.test(source.replace(/\]\([^)]*\)/g, ""))

/** The head of an alert and the label of a footnote, which are drawn. */
const label = /^(?:[\s>]|[-+*] |\d+\. )*(?:\[!\w+\]|\[\^[^\]]+\]:)/

/** Signs that show although nobody wrote them as text: marks that have lost their partner or what they format. */
export function strayMarks(state: EditorState): string {
  const text = state.doc.toString()
  // A pair of marks around the caret waits for text.
  const pair = emptyMarksOf(state)
  let stray = ""
  for (const match of text.matchAll(/[^\s\p{L}\p{N}]/gu)) {
    if (pair && match.index >= pair.from && match.index < pair.to) continue
    // So does a line break's sign at the end of its paragraph.
    if (match[0] === "\\") continue
    // The mark of a heading without text shows until there is some.
    const line = state.doc.lineAt(match.index)
    if (/^[\s>]*(?:[-\d.\s]*)#{1,6}\s*$/.test(line.text)) continue
    if (match.index - line.from < (label.exec(line.text)?.[0].length ?? 0)) continue
    const node = nodeAt(state, match.index, 1)
    // Code shows its signs.
    if (node.name === "InlineCode") continue
    if (node.name === "HTMLTag" && isAlone(node, text)) stray += match[0]
    else if (hidden.test(node.name)) {
      const whole = [...outward(node)].find(({name}) => format.test(name))
      if (whole && !hasContent(text.slice(whole.from, whole.to))) stray += match[0]
    } else if (
      [...outward(node)].some(({name}) => /^(?:Paragraph|Task|ATXHeading\d|FencedCode|TableCell)$/.test(name))
    )
      stray += match[0]
  }
  return stray
}
