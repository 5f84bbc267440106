import {resolveCodeFileLanguage} from "../../../editor/code"
import {imageTypeForPath, isCountedMarkdown} from "../../../packages/core"
import type {ShownText} from "./current-document"

/** Longer texts, in UTF-16 code units, are not counted through. */
const MAX_COUNTED = 256 * 1024

const word = /\p{Script=Han}|[\p{L}\p{N}]+(?:['’][\p{L}\p{N}]+)*/gu

interface TextFigures {
  characters: number
  words: number
}

/** Characters and words of a document; each Han character that stands alone or first is a word. */
export function countWords(document: ShownText): TextFigures {
  if (document.length > MAX_COUNTED) return {characters: document.length, words: 0}
  const {text} = document
  let characters = 0
  for (const _ of text) characters++
  let words = 0
  for (const _ of text.matchAll(word)) words++
  return {characters, words}
}

/** Whether the words of a text were counted: of long ones only the length is known. */
export const hasWordCount = ({characters}: TextFigures) => characters <= MAX_COUNTED

/** Whether a file holds text whose words can be counted. */
export const isTextLikeFile = (path: string) =>
  !imageTypeForPath(path) && (isCountedMarkdown(path) || resolveCodeFileLanguage(path) !== undefined)
