import {toForwardSlashes} from "../../packages/core"

const encodeCharacter = (character: string) =>
  `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, "0")}`

const encodeDestination = (destination: string) => {
  const encoded = toForwardSlashes(destination, "windows").replace(/[%#?<>\r\n]/g, encodeCharacter)
  return /[\s()]/.test(encoded) ? `<${encoded}>` : encoded
}

/** An inline link whose text and destination are safe to stand in Markdown. */
export function markdownLink(text: string, destination: string): string {
  const escaped = text.replace(/[\r\n]+/g, " ").replace(/[\\[\]]/g, "\\$&")
  return `[${escaped}](${encodeDestination(destination)})`
}
