/*
 * Collects completions from two sources: words that occur within `reach` characters on either side
 * of the caret, and emoji whose names begin with what follows a colon. Both sources start their
 * result at the typed text, so that a chosen label replaces it. A separate check tells when a
 * colon is probably not the start of an emoji.
 */
import type {CompletionContext, CompletionResult} from "@codemirror/autocomplete"
import type {EditorState} from "@codemirror/state"
import type {EditorWith} from "../../context"
import type {CodeContext} from "../../syntax"

const reach = 4096
const mostWords = 200

/** Words that stand in the code nearby. */
export function codeWords(
  {state, pos, explicit}: CompletionContext,
  {from, to}: CodeContext,
): CompletionResult | null {
  const typed = state.sliceDoc(Math.max(from, pos - reach), pos).match(/[\p{L}\p{N}_$]*$/u)![0]
  if (!typed && !explicit) return null
  const before = state.sliceDoc(Math.max(from, pos - reach), pos - typed.length)
  // Behind the rest of the word that is being typed.
  const after = state.sliceDoc(pos, Math.min(to, pos + reach)).replace(/^[\p{L}\p{N}_$]+/u, "")
  // A word has two characters or more and begins with no digit: "ab 7 x c1" gives ab and c1. The
  // set keeps the order of the text, so the limit drops the last ones found.
  const words = new Set(`${before} ${after}`.match(/[\p{L}_$][\p{L}\p{N}_$]+/gu))
  words.delete(typed)
  return {
    from: pos - typed.length,
    options: [...words].slice(0, mostWords).map(label => ({label, type: "variable"})),
    validFor: /^[\p{L}\p{N}_$]*$/u,
  }
}

const emoji = (
  "smile smiley grinning grin laughing joy wink blush heart heart_eyes thinking sunglasses cry sob angry thumbsup " +
  "thumbsdown tada rocket fire star sparkles warning white_check_mark x bulb memo eyes wave pray"
)
  .split(" ")
  .sort()

/** Emoji by their names between colons. */
export function emojiNames(
  {parser}: EditorWith<"parser">,
  context: CompletionContext,
): CompletionResult | null {
  const typed = context.matchBefore(/:[a-z_+-]{1,30}$/)
  const names = typed ? emoji.filter(name => name.startsWith(typed.text.slice(1))) : []
  const options = names.map(name => ({label: `:${name}:`, detail: parser.inline(`:${name}:`), type: "text"}))
  return typed && names.length ? {from: typed.from, options, filter: false} : null
}

/** Whether the letters behind a colon may well be none of an emoji: "size:s", "ok :p". */
export function mayBeNoEmoji({doc, selection}: EditorState): boolean {
  const {from, text} = doc.lineAt(selection.main.head)
  const before = text.slice(0, selection.main.head - from)
  // "size:s" fails the second pattern for want of a blank before the colon, "ok :p" for want of a
  // second letter; "ok :sm" passes it.
  return /:[a-z_+-]+$/.test(before) && !/(?:^|\s):[a-z_+-]{2,}$/.test(before)
}
