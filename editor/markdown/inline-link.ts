import {toForwardSlashes} from "../../packages/core"
import {linkLabel} from "./destination"

const encodeCharacter = (character: string) =>
  `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, "0")}`

const encodeDestination = (destination: string) => {
  const encoded = toForwardSlashes(destination, "windows").replace(/[%#?<>\r\n]/g, encodeCharacter)
  return /[\s()]/.test(encoded) ? `<${encoded}>` : encoded
}

/** An inline link to a path: text and destination are made safe to stand in Markdown. */
export const markdownLink = (text: string, destination: string): string =>
  `[${linkLabel(text)}](${encodeDestination(destination)})`

/** An address that is encoded already, as the destination of a link. */
function writeAddress(address: string) {
  if (/[\s<>]/.test(address)) return `<${address.replace(/[<>\r\n]/g, encodeCharacter)}>`
  return address.replace(/[\\()]/g, "\\$&")
}

/** An image by its address, with what its other fields say. */
export function markdownImage({alt, address, title}: {alt: string; address: string; title?: string}): string {
  const quoted = title && ` "${title.replace(/[\r\n]+/g, " ").replace(/[\\"]/g, "\\$&")}"`
  return `![${linkLabel(alt)}](${writeAddress(address.trim())}${quoted || ""})`
}
