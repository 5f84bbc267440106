// Colours and sizes: HTML elements with a style, each holding all that its text has.
import type {EditorState, Transaction} from "@codemirror/state"
import type {TextRange} from "../../syntax"
import {type FormattableBlock, formattableBlocks} from "./blocks"
import {isLiteral, type Markup, type ReadText} from "./pieces"
import type {RestyledPiece, TextChange} from "./render"
import {changesFor, isWithin, selectedPieces} from "./restyle"
import {formatSelection, withWholeParts} from "./selection"
import {toggleInlineMarkup} from "./toggle"

export type StyledProperty = "color" | "background-color" | "font-size"

const spanTag = /^<span\s+style="([^"]*)"\s*>$/i

/** The properties that a "span" element sets; nothing for other markup, and for elements that do more. */
function stylesOf({open}: Markup): [name: string, value: string][] | undefined {
  const style = spanTag.exec(open)?.[1]
  return style?.split(";").flatMap(part => {
    const colon = part.indexOf(":")
    return colon > 0 ? [[part.slice(0, colon).trim(), part.slice(colon + 1).trim()]] : []
  })
}

const openingTag = (styles: ReadonlyMap<string, string>) =>
  `<span style="${[...styles].map(([name, value]) => `${name}:${value}`).join(";")}">`

function styleBlock(
  state: EditorState,
  {selected, text, ...block}: FormattableBlock,
  property: StyledProperty,
  value: string,
): TextChange[] {
  const read: ReadText = (from, to) => state.sliceDoc(from, to)
  const {pieces, chosen} = selectedPieces({...block, selected, text}, "", read)
  if (!chosen.length) return []
  const isChosen = (piece: TextRange) => isWithin(piece, selected)
  /** Whether nothing outside the selection has the markup too. */
  const isOwn = (markup: Markup) => pieces.every(piece => !piece.markup.includes(markup) || isChosen(piece))
  const added = new Map<string, Markup>()
  const spanOf = (styles: ReadonlyMap<string, string>): Markup => {
    const open = openingTag(styles)
    const {from, to} = selected
    const span = added.get(open) ?? {
      kind: open,
      from,
      innerFrom: from,
      innerTo: to,
      to,
      open,
      close: "</span>",
    }
    added.set(open, span)
    return span
  }
  const restyled = pieces.map((piece): RestyledPiece => {
    const before = piece.markup
    if (!isChosen(piece)) return {...piece, before}
    const styles = new Map(before.flatMap(markup => stylesOf(markup) ?? []))
    styles.set(property, value)
    const kept = before.filter(markup => !stylesOf(markup) || !isOwn(markup))
    // Nothing can be inside code or a formula; other marks that are selected whole stay inside.
    const index = kept.findIndex(markup => isLiteral(markup) || isOwn(markup))
    return {...piece, before, markup: kept.toSpliced(index < 0 ? kept.length : index, 0, spanOf(styles))}
  })
  return changesFor(state, text, [restyled])
}

/** Gives the selected text a colour or size, block by block; what it had besides stays. */
export function setTextStyle(state: EditorState, property: StyledProperty, value: string): Transaction {
  const {empty} = state.selection.main
  if (empty) return toggleInlineMarkup(state, openingTag(new Map([[property, value]])), "</span>")
  const blocks = formattableBlocks(state, withWholeParts(state, state.selection.main))
  return formatSelection(
    state,
    blocks.flatMap(block => styleBlock(state, block, property, value)),
  )
}
