// Words of languages that put no blanks between them: a dictionary tells where they end. The framework takes all letters
// side by side for one word.
import {EditorSelection, type EditorState, type SelectionRange} from "@codemirror/state"

const unspaced =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

const segmenter = new Intl.Segmenter(undefined, {granularity: "word"})

/**
 * How many characters of a text are its first word, or its last one (direction -1), with the blanks in front of which one
 * meets it.
 * @param text letters side by side, and blanks at the end where one comes from
 */
export function wordLength(text: string, direction: -1 | 1): number {
  if (!unspaced.test(text)) return text.length
  const parts = Array.from(segmenter.segment(text), ({segment}) => segment)
  if (direction < 0) parts.reverse()
  const word = parts.findIndex(part => part.trim())
  return parts.slice(0, word + 1).join("").length
}

/** The word at a position; where two meet, the one on the given side. */
export function wordAt(state: EditorState, position: number, side: number): SelectionRange | null {
  const letters = state.wordAt(position)
  const text = letters && state.sliceDoc(letters.from, letters.to)
  if (!text || !unspaced.test(text)) return letters
  const letter = Math.min(Math.max(position - letters.from - (side < 0 ? 1 : 0), 0), text.length - 1)
  const {index, segment} = segmenter.segment(text).containing(letter)!
  return EditorSelection.range(letters.from + index, letters.from + index + segment.length)
}
