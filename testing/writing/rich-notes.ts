// Random notes with all that can stand beside a caret: pictures, formulas, code, links, footnotes, embeds, line breaks.
import type {Random} from "../random"
import {letters, randomNote, textFormats} from "./notes"

const atoms = [
  "![](c.svg)",
  "![b](c.svg)",
  "$x$",
  "$x^2$",
  "<br>",
  "[^1]",
  "[[n]]",
  "![[n]]",
  "`c`",
  "<http://a.b>",
  "<!-- c -->",
  "&amp;",
  "\\*",
  ":smile:",
  "http://a.b/c",
] as const
/** Those of which keys take a part, as of other text. */
const partedAtoms = /^(?:<!--|http|&)/

const formats = [
  ...textFormats,
  ["<kbd>", "</kbd>"],
  ["<u>", "</u>"],
  ["***", "***"],
  ["[**", "**](u)"],
  ["**[", "](u)**"],
  ["^", "^"],
] as const

/** A note with all that keys take as a whole, or a plain one. */
export const anyNote = (random: Random) =>
  random.chance(0.5)
    ? randomNote(random)
    : richNote(
        random,
        atoms.filter(atom => !partedAtoms.test(atom)),
        // A tag alone on its line would begin HTML.
      ).replaceAll("<br>\n", "\n")

export function richNote(random: Random, among: readonly string[] = atoms): string {
  const letter = letters("written")
  const {below, chance, pick} = random
  const repeat = (least: number, most: number, make: (index: number) => string) =>
    Array.from({length: least + below(most - least + 1)}, (_, index) => make(index))
  const word = () => repeat(1, 3, letter).join("")
  /** Words, formats and atoms, with and without blanks between them. */
  const text = (isCell = false): string => {
    let line = ""
    let wasPlain = true
    const pieces = 1 + below(5)
    for (let index = 0; index < pieces; index++) {
      const kind = below(10)
      const isPlain = kind < 5
      let piece: string
      if (isPlain) piece = repeat(1, 2, word).join(" ")
      else if (kind < 8) piece = pick(among)
      else {
        const [open, close] = pick(formats)
        const inner = chance(0.1) && open !== "`" && open !== "^" ? `${word()}$x$` : word()
        piece = open + inner + close
      }
      if (isCell && piece.startsWith("![[")) piece = word()
      if (/^(?:http|:smile)/.test(piece)) piece = ` ${piece} `
      const isGlued = chance(0.6) && (isPlain || wasPlain)
      line += (line && !isGlued ? " " : "") + piece
      wasPlain = isPlain
    }
    return /^<(?:br|!--)/.test(line.trim()) ? `${word()} ${line.trim()}` : line.trim()
  }
  const table = () => {
    const row = () => `| ${text(true)} | ${chance(0.2) ? "" : text(true)} |`
    return [row(), "| --- | --- |", ...repeat(1, 2, row)].join("\n")
  }
  const fenced = (open: string, close: string) =>
    [open, ...repeat(1, 3, () => (chance(0.15) ? "" : `${"  ".repeat(below(3))}${word()}`)), close].join("\n")
  const indented = (marker: string, content: string) =>
    marker + content.replace(/\n(?=.)/g, `\n${" ".repeat(marker.length)}`)
  const broken = () => `${text()}${pick(["\\\n", "  \n", "<br>\n", "\n"])}${text()}`
  const list = (depth: number): string => {
    const kind = below(3)
    const isLoose = chance(0.15)
    return repeat(1, 3, index => {
      const marker = kind === 0 ? "- " : kind === 1 ? `${index + 1}. ` : "- "
      const task = kind === 2 ? (chance(0.5) ? "[ ] " : "[x] ") : ""
      let content = task + (chance(0.15) ? broken() : text())
      if (depth < 2 && chance(0.2)) content += `\n${list(depth + 1)}`
      else if (chance(0.1)) content += `\n\n${pick([text, () => fenced("```js", "```")])()}`
      return indented(marker, content)
    }).join(isLoose ? "\n\n" : "\n")
  }
  const quoted = (content: string) => content.replace(/^(.?)/gm, (_, first) => (first ? `> ${first}` : ">"))
  const block = (depth: number): string => {
    const kind = below(18)
    if (kind < 4) return chance(0.35) ? broken() : text()
    if (kind < 7) return `${"#".repeat(1 + below(3))} ${text()}`
    if (kind < 10) return list(depth)
    if (kind < 11 && depth < 2) return quoted(repeat(1, 3, () => block(depth + 1)).join("\n\n"))
    if (kind < 12 && depth < 2) return quoted(`[!${pick(["note", "warning"])}]\n${text()}`)
    if (kind < 13) return fenced("```js", "```")
    if (kind < 14) return fenced("$$", "$$")
    if (kind < 15) return table()
    if (kind < 16) return pick(["![](c.svg)", "![[n]]", "---", "$$\nx\n$$", "[toc]", `${word()}\n===`])
    return text()
  }
  const frontMatter = chance(0.08) ? `---\ntitle: ${word()}\n---\n\n` : ""
  const body = repeat(2, 5, () => block(0)).join("\n\n")
  const footnote = body.includes("[^1]") ? `\n\n[^1]: ${text().replaceAll("[^1]", word)}` : ""
  return frontMatter + body + footnote + (chance(0.4) ? "\n" : "")
}
