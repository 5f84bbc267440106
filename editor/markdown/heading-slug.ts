/** The id of a heading, made from its Markdown source. Wiki links name headings by another rule. */
export const headingSlug = (text: string) =>
  text
    .toLowerCase()
    .trim()
    .replace(/[^\p{L}\p{N}_\s-]/gu, "")
    .replace(/\s+/g, "-")
