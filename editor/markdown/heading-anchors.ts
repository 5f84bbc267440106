import type {WikiDocument} from "./wiki/document"

/** The address of a heading within its page, as links to headings write it: each blank becomes a dash. */
const anchorOf = (title: string) =>
  title
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\p{M}\s_-]/gu, "")
    .replace(/\s/g, "-")

/** The anchors of a document's headings, in their order. What reads the same gets a number from the second one on. */
export function anchorsOf(titles: readonly string[]): string[] {
  const taken = new Set<string>()
  const counts = new Map<string, number>()
  return titles.map(title => {
    const plain = anchorOf(title)
    let anchor = plain
    let count = counts.get(plain) ?? 0
    while (taken.has(anchor)) anchor = `${plain}-${++count}`
    counts.set(plain, count)
    taken.add(anchor)
    return anchor
  })
}

export interface HeadingAnchor {
  title: string
  level: number
  anchor: string
}

/**
 * The headings of a document that can be linked to by an address. Those in quotes and lists aren't offered, but count
 * for the numbers of others.
 */
export function headingAnchors({headings}: WikiDocument): HeadingAnchor[] {
  const anchors = anchorsOf(headings.map(({text}) => text))
  return headings.flatMap(({text, level, isNested}, index) =>
    // Where the text has no letters, it is its own address.
    isNested || !text ? [] : {title: text, level, anchor: anchors[index] || text},
  )
}
