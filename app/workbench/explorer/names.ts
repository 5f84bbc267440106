/** Names of files and folders: those of copies and of new items whose name is taken. */

function splitExtension(name: string, isDirectory: boolean) {
  const dot = isDirectory ? -1 : name.lastIndexOf(".")
  return dot > 0 ? {stem: name.slice(0, dot), extension: name.slice(dot)} : {stem: name, extension: ""}
}

/**
 * A typed name with the ending that it needs to be a file of a known type: its own, or else the given one. A note
 * may be called as a language is, such as "c".
 */
export const withEnding = (name: string, ending: string, isKnown: (name: string) => boolean) =>
  name.includes(".") && isKnown(name) ? name : name + ending

/** The ending of a file's name with its dot, if it has one. */
export const endingOf = (name: string) => splitExtension(name, false).extension

/**
 * The name that somebody means who typed it where the old one stood. The field keeps that one's ending: who types a name in
 * full, such as "plan.md", has it twice, and who types none leaves it alone.
 */
export function typedName(text: string, old: string): string {
  const name = text.trim()
  const ending = endingOf(old)
  if (!ending) return name
  if (name === ending) return ""
  const isDoubled = (name: string) => name.endsWith(ending + ending)
  return isDoubled(name) && !isDoubled(old) ? name.slice(0, -ending.length) : name
}

/** The name of copy number `n`: "notes.md" becomes "notes - Copy.md", "notes - Copy 2.md", … */
export function copyName(name: string, isDirectory: boolean, n: number): string {
  const {stem, extension} = splitExtension(name, isDirectory)
  const [, base = stem, existing] = /^(.*) - copy(?: (\d+))?$/is.exec(stem) ?? []
  const number = (base === stem ? 0 : Number(existing ?? 1)) + Math.max(1, n)
  return `${base} - Copy${number > 1 ? ` ${number}` : ""}${extension}`
}

/** The name of a new item at attempt `n`: "untitled.md" becomes "untitled (2).md", "untitled (3).md", … */
export function numberedName(name: string, isDirectory: boolean, n: number): string {
  const {stem, extension} = splitExtension(name, isDirectory)
  const [, base = stem, existing] = /^(.*) \((\d+)\)$/s.exec(stem) ?? []
  return `${base} (${Math.max(2, n, existing === undefined ? 0 : Number(existing) + 1)})${extension}`
}
