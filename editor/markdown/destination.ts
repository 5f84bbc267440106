const encodeCharacter = (character: string) =>
  "()".includes(character) ? `%${character.charCodeAt(0).toString(16)}` : encodeURIComponent(character)

/** An address as the destination of a link: no blank, bracket or bar in it can end the link or a table's cell. */
export const linkDestination = (address: string): string => address.replace(/[\s()<>|]/g, encodeCharacter)

/** A text as it stands between the brackets of a link or picture. */
export const linkLabel = (text: string): string => text.replace(/[\r\n]+/g, " ").replace(/[\\[\]|]/g, "\\$&")
