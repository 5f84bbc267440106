import {language} from "@codemirror/language"
import type {EditorState} from "@codemirror/state"
import {containerPrefixLength} from "../../../syntax"
import {isLiteral, type Piece, piecesOf} from "../../inline-markup/pieces"
import type {TextPart} from "../../replace/text"
import {lineOfCode, type Slice} from "../slice"

/** The text of a single paragraph with the blanks around it; nothing for any other Markdown. */
export function inlineText(state: EditorState, source: string): TextPart | undefined {
  const top = state.facet(language)!.parser.parse(source).topNode
  const paragraph = top.firstChild
  if (paragraph && (paragraph.name !== "Paragraph" || paragraph.nextSibling)) return
  const [from, to] = paragraph ? [paragraph.from, paragraph.to] : [source.length, source.length]
  const pieces = paragraph ? piecesOf(paragraph, {from, to}, (from, to) => source.slice(from, to)) : []
  const before = {from: 0, to: from, markup: []}
  const after = {from: to, to: source.length, markup: []}
  return {source, pieces: [before, ...pieces, after].filter(piece => piece.from < piece.to)}
}

/** A piece of text as it shows, without the backslashes in front of signs. */
export function shownPiece(source: string, {from, to, markup}: Piece): string {
  const text = source.slice(from, to)
  return markup.some(isLiteral) ? text : text.replace(/\\([!-/:-@[-`{-~])/g, "$1")
}

/** The text of Markdown without its marks, for code within a line. */
export const visibleText = (state: EditorState, source: string) =>
  inlineText(state, source)
    ?.pieces.map(piece => shownPiece(source, piece))
    .join("")

/** A line as code within text. */
export function inlineCode(line: string) {
  const code = line.trim()
  return code.includes("`") ? `\`\` ${code} \`\`` : `\`${code}\``
}

/** The text of a block without the mark that only comes along to an empty line, or the head of its alert. */
export function withoutMark(slice: Slice): Slice {
  const {text, isBlockText} = slice
  if (!isBlockText) return slice
  const code = lineOfCode.exec(text)?.[2]
  if (code) return {text: inlineCode(code), openStart: true, openEnd: true}
  const marker = containerPrefixLength(text.split("\n", 1)[0]!)
  const mark = marker + (/^#{1,6} /.exec(text.slice(marker))?.[0].length ?? 0)
  const lines = text
    .slice(mark)
    .replace(RegExp(`\\n[ >]{0,${marker}}`, "g"), "\n")
    .replace(marker ? /^\[!\w+\][ \t]*\n/ : "", "")
  return mark ? {text: lines, openStart: true, openEnd: true} : slice
}
