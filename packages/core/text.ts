/** The text as views and parsers hold it: each line break is one line feed. */
export const withLineFeeds = (text: string) => text.replace(/\r\n?/g, "\n")

/** The first characters of a text. One that would be cut in half, as an emoji can be, is left out. */
export const beginningOf = (text: string, length: number) =>
  text.slice(0, length).replace(/[\uD800-\uDBFF]$/, "")
