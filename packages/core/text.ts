/** The text as views and parsers hold it: each line break is one line feed. */
export const withLineFeeds = (text: string) => text.replace(/\r\n?/g, "\n")
