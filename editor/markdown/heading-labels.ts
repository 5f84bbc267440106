import emojis from "markdown-it-emoji/lib/data/full.mjs"

/** Emphasis and its like around a text. Underscores within a word belong to it. */
const formats = [
  /(\*{1,3}|~~|==)(?=\S)(.+?)(?<=\S)\1/g,
  /(?<!\w)(_{1,3})(?=\S)(.+?)(?<=\S)\1(?!\w)/g,
  // Lowered and raised letters
  /([~^])([^\s~^]+)\1/g,
]

function withoutMarks(text: string): string {
  const bare = text
    .replace(/\[\^[^\]]+\]/g, "") // references to footnotes
    .replace(/!?\[\[(?:[^\]|]*\|)?([^\]|]*)\]\]/g, "$1")
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/<\/?[a-z][^>]*>/gi, "")
  // Formats may hold others.
  const inner = formats.reduce((text, format) => text.replace(format, "$2"), bare)
  return inner === text ? inner : withoutMarks(inner)
}

/** Characters that stand for nothing in any text. */
const FIRST_PLACEHOLDER = 0xe000
/** Code, and characters that are escaped: they mark nothing. */
const literal = /(?<!`)(`+)(?!`)(.+?)(?<!`)\1(?!`)|\\([!-/:-@[-`{-~])/g

/** A heading as its reader sees it: the text without its marks. */
export function headingAsRead(markdown: string): string {
  const literals: string[] = []
  const text = markdown.replace(literal, (_, _fence, code?: string, escaped?: string) => {
    literals.push(code ?? escaped!)
    return String.fromCharCode(FIRST_PLACEHOLDER + literals.length - 1)
  })
  return withoutMarks(text)
    .replace(/:([\w+-]+):/g, (written, name) => emojis[name] ?? written)
    .replace(
      /[\ue000-\uf8ff]/g,
      character => literals[character.charCodeAt(0) - FIRST_PLACEHOLDER] ?? character,
    )
    .replace(/\s+/g, " ")
    .trim()
}
