import {headingSlug} from "../markdown/heading-slug"
import {resolveWikiAnchor} from "../markdown/wiki/anchors"
import {parseWikiDocument} from "../markdown/wiki/document"

/** A name that no other element of the page has. */
function uniqueName(name: string, taken: Set<string>) {
  let unique = name
  for (let number = 1; taken.has(unique); number++) unique = `${name}-${number}`
  taken.add(unique)
  return unique
}

/**
 * Leads the links of a rendered document to the headings to which the editor would go. Headings that read the same have
 * the same id there: here each gets one of its own.
 * @param text what the page was rendered from
 */
export function linkHeadings(page: ParentNode, text: string) {
  const document = parseWikiDocument(text)
  const elements = Array.from(page.querySelectorAll(":is(h1, h2, h3, h4, h5, h6)[id]"))
  const taken = new Set(Array.from(page.querySelectorAll("[id]"), ({id}) => id))
  for (const {id} of elements) taken.delete(id)

  /** The ids of the headings, by their places in the text. HTML in the text may have headings of its own. */
  const ids = new Map<number, string>()
  let next = 0
  for (const element of elements) {
    const heading = document.headings[next]
    const isNext = heading && headingSlug(text.slice(heading.from, heading.to)).includes(element.id)
    element.id = uniqueName(element.id || "heading", taken)
    if (!isNext) continue
    ids.set(heading.from, element.id)
    next++
  }

  const places = document.headings.map(({from}) => from)
  const lead = (link: Element, place: number | undefined) => {
    const id = place === undefined ? undefined : ids.get(place)
    if (id !== undefined) link.setAttribute("href", `#${id}`)
  }
  for (const contents of page.querySelectorAll(".qz-toc"))
    for (const [index, link] of contents.querySelectorAll("a").entries()) lead(link, places[index])
  for (const link of page.querySelectorAll('a[href^="#"]:not(.qz-toc a, .pm-footnote-content)')) {
    const {status, from} = resolveWikiAnchor(document, link.getAttribute("href")!, true)
    if (status !== "unresolved") lead(link, from)
  }
}
