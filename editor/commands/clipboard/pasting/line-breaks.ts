/** What only breaks a line has no text. */
export const withoutEdgeBreaks = (text: string) =>
  /^\s*\n\s*$/.test(text) ? "" : text.replace(/^(?:[ \t]*\n)+|(?:\n[ \t]*)+$/g, "")

/** Lines with what those around a place begin with. */
export const withPrefix = (text: string, prefix: string) =>
  text.replace(/\n(.?)/g, (_, next) => (next ? `\n${prefix}${next}` : `\n${prefix.trimEnd()}`))
