import {withLineFeeds} from "../../../packages/core"
import {isMathLanguage} from "../../markdown"
import {findFenceLanguage} from "../../syntax/languages"
import {fenceFor} from "../fences/source"

/** A part of a note, or of another program's text, as Markdown that stands for itself. */
export interface Slice {
  text: string
  /**
   * The first block was begun above, or the last one goes on below: pasted, they join the text that is there. So do
   * paragraphs at both ends, unless the slice has a line break there.
   */
  openStart: boolean
  openEnd: boolean
  /** A line that was copied without a selection: it goes above the one with the caret. */
  isLine?: boolean
  /** The text that it begins with has a blank in front, for which there is no place behind a marker. */
  hasBlank?: boolean
  /**
   * All the text of one item or heading, with its mark, or a line of code with its fences: these only come along to an
   * empty line.
   */
  isBlockText?: boolean
}

/**
 * Text that comes from elsewhere. Terminals and editors end each line with a break: a single one is text all the same,
 * and behind the last of several the text that is there goes on.
 */
export const sliceOf = (text: string): Slice => ({
  text: /^[^\n]*\n$/.test(text) ? text.slice(0, -1) : text,
  openStart: false,
  openEnd: /\n[^\n]+\n$/.test(text),
})

/** A code block with a single line. */
export const lineOfCode = /^(`{3,}).*\n(.+)\n\1$/

/** The same of a web page, where one selects a block's text and gets the block. */
export const sliceOfPage = (markdown: string): Slice => ({
  ...sliceOf(markdown),
  isBlockText: !markdown.includes("\n") || lineOfCode.test(markdown),
})

/** Lines of code as Markdown: wherever they come, they are code. */
export function sliceOfCode(text: string, language: string): Slice {
  const fence = fenceFor(text)
  const lines = text.replace(/\n$/, "")
  return {
    text: `${fence}${language}\n${lines}\n${fence}`,
    openStart: false,
    openEnd: false,
    isBlockText: !lines.includes("\n"),
  }
}

/**
 * What was copied in a code file. A single line may be a name or a sentence, and is text in a note; so is TeX, of which
 * a fence would make one formula.
 */
const sliceOfFile = (text: string, language: string) =>
  text.trim().includes("\n") && !isMathLanguage(language) ? sliceOfCode(text, language) : undefined

/** Other windows read from this what the Markdown doesn't tell. */
const flagsType = "application/x-folivant-slice"

const flags = ["openStart", "openEnd", "isLine", "hasBlank", "isBlockText"] as const

export function writeSlice(data: DataTransfer, slice: Slice) {
  data.setData("text/markdown", slice.text)
  data.setData(flagsType, flags.filter(flag => slice[flag]).join(" "))
}

/** Marks what was copied in a code file as code. */
export function writeCode(data: DataTransfer, language: string) {
  const slice = sliceOfFile(data.getData("text/plain"), language)
  if (slice) writeSlice(data, slice)
}

/** What other code editors tell of the text that was copied there, as JSON. */
const codeEditorType = "vscode-editor-data"

/** Their names for languages that are called otherwise in fences. */
const fenceNames: Record<string, string> = {
  javascriptreact: "jsx",
  jsonc: "json",
  shellscript: "shell",
  typescriptreact: "tsx",
}

function readCode(data: DataTransfer): Slice | undefined {
  const text = withLineFeeds(data.getData("text/plain"))
  const mode = /"mode":"([\w+#-]+)"/.exec(data.getData(codeEditorType))?.[1]
  if (!mode || /^(?:markdown|plaintext|log)$/.test(mode)) return
  const language = fenceNames[mode] ?? mode
  return sliceOfFile(text, findFenceLanguage(language) ? language : "")
}

/** The Markdown on a clipboard, of this program or another one, and code. */
export function readSlice(data: DataTransfer): Slice | undefined {
  const text = withLineFeeds(data.getData("text/markdown"))
  if (!text) return readCode(data)
  if (!data.types.includes(flagsType)) return sliceOf(text)
  const set = new Set(data.getData(flagsType).split(" "))
  const slice: Slice = {text, openStart: false, openEnd: false}
  for (const flag of flags) slice[flag] = set.has(flag)
  return slice
}
