// Constructs that are still being typed mustn't change how the text below them is read.
import type {LanguageSupport} from "@codemirror/language"
import {isOpeningLine} from "../../markdown/front-matter/range"
import {draftFenceField, unreadMarker} from "../state/draft-fence"
import {firstDash, isFrontMatterTyping} from "../state/front-matter-typing"
import {withAdjustedParsing} from "./adjusted-parsing"

/** Hides a fence from the parser until its opening line is finished. */
export const withDraftFenceParsing = (support: LanguageSupport) =>
  withAdjustedParsing(support, state => {
    const {invalidate} = state.field(draftFenceField, false) ?? {}
    const mask = unreadMarker(state)
    if (mask !== undefined) return {mask, invalidate: invalidate ?? mask}
    if (invalidate !== undefined) return {invalidate}
  })

/** Hides front matter from the parser while it is typed, and reads finished front matter from its start. */
export const withFrontMatterParsing = (support: LanguageSupport) =>
  withAdjustedParsing(support, (state, reusesTree) => {
    if (isFrontMatterTyping(state)) {
      const dash = firstDash(state.doc)
      return {mask: dash, invalidate: dash}
    }
    if (reusesTree && isOpeningLine(state.doc.line(1).text)) return {invalidate: 0}
  })
