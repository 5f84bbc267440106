// Random notes in which no letter occurs twice, so that each can be followed through an edit.
import type {Random} from "../random"

/** Letters of notes and letters that are typed come from scripts that no Markdown sign belongs to. */
const [firstWritten, firstTyped] = [0x4e00, 0xac00]
export const isLetter = (character: string) => /[A-Z\u4e00-\ud7a3]/.test(character)
/** On a real keyboard, capitals are typed: notes hold none. */
export const isTyped = (character: string) => /[A-Z\uac00-\ud7a3]/.test(character)

export function letters(start: "written" | "typed") {
  let next = start === "written" ? firstWritten : firstTyped
  return () => String.fromCharCode(next++)
}

/** Marks around text. */
export const textFormats = [
  ["**", "**"],
  ["*", "*"],
  ["~~", "~~"],
  ["`", "`"],
  ["[", "](u)"],
  ["==", "=="],
] as const
const formats = [...textFormats, ["![](u)", ""]] as const

export function randomNote(random: Random, letter = letters("written")): string {
  const {below, chance, pick} = random
  const repeat = (least: number, most: number, make: (index: number) => string) =>
    Array.from({length: least + below(most - least + 1)}, (_, index) => make(index))
  const word = () => repeat(1, 3, letter).join("")
  const text = () =>
    repeat(1, 4, () => {
      const words = repeat(1, 2, word).join(" ")
      if (!chance(0.3)) return words
      const [open, close] = pick(formats)
      return open + words + close
    }).join(" ")

  const table = () => {
    const row = () => `| ${word()} | ${word()} |`
    return [row(), "| --- | --- |", ...repeat(1, 2, row)].join("\n")
  }
  const fenced = (open: string, close: string) =>
    [open, ...repeat(1, 3, () => (chance(0.15) ? "" : `${"  ".repeat(below(3))}${word()}`)), close].join("\n")
  const indented = (marker: string, content: string) =>
    marker + content.replace(/\n(?=.)/g, `\n${" ".repeat(marker.length)}`)
  const list = (depth: number): string => {
    const kind = below(3)
    const isLoose = chance(0.15)
    return repeat(1, 4, index => {
      const marker = kind === 0 ? "- " : kind === 1 ? `${index + 1}. ` : "- "
      const task = kind === 2 ? (chance(0.5) ? "[ ] " : "[x] ") : ""
      let content = task + text()
      if (depth < 2 && chance(0.2)) content += `\n${list(depth + 1)}`
      else if (chance(0.1)) content += `\n\n${pick([text, () => fenced("```js", "```")])()}`
      return indented(marker, content)
    }).join(isLoose ? "\n\n" : "\n")
  }
  const block = (depth: number): string => {
    const kind = below(14)
    if (kind < 4) return chance(0.15) ? `${text()}\\\n${text()}` : text()
    if (kind < 6) return `${"#".repeat(1 + below(3))} ${text()}`
    if (kind < 9) return list(depth)
    if (kind < 10 && depth < 2)
      return repeat(1, 3, () => block(depth + 1))
        .join("\n\n")
        .replace(/^(.?)/gm, (_, first) => (first ? `> ${first}` : ">"))
    if (kind < 11) return fenced("```js", "```")
    if (kind < 12) return fenced("$$", "$$")
    if (kind < 13) return table()
    return text()
  }
  const frontMatter = chance(0.1) ? `---\ntitle: ${word()}\n---\n\n` : ""
  return frontMatter + repeat(2, 6, () => block(0)).join("\n\n") + (chance(0.4) ? "\n" : "")
}
