/** Browsers look through all open elements at each tag: far deeper, a note of 100 kB takes them minutes. */
const mostOpen = 512

const tag = /<(\/?)([a-z][\w:-]*)/gi
const withoutEnd = /^(?:area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr)$/
/** They end where the next one begins. */
const endsItself = /^(?:li|p|t[dhr]|tbody|thead|tfoot|d[dt]|option|r[pt])$/

/** Whether an element is counted while it is open. */
export const countsAsOpen = ({tag}: {tag: string}) => !endsItself.test(tag)

/** Counts the elements that HTML has opened and not closed, as it comes. */
export class OpenElements {
  depth = 0
  private readonly counts = new Map<string, number>()

  /** Reads on, up to where more elements lie in each other than a browser can show in reasonable time. */
  read(html: string) {
    const {counts} = this
    for (const found of html.matchAll(tag)) {
      const name = found[2]!.toLowerCase()
      if (withoutEnd.test(name) || endsItself.test(name)) continue
      const count = counts.get(name) ?? 0
      if (found[1]) {
        if (!count) continue
        counts.set(name, count - 1)
        this.depth--
      } else if (!isDrawn(counts) || !endsWithSlash(html, found.index)) {
        counts.set(name, count + 1)
        if (++this.depth > mostOpen) return
      }
    }
  }
}

/** Whether more elements lie in each other than a browser can show in reasonable time. */
export function nestsTooDeep(html: string): boolean {
  if (html.length < mostOpen * "<b>".length) return false
  const elements = new OpenElements()
  elements.read(html)
  return elements.depth > mostOpen
}

/** Only in drawings and formulas an element may end in its own tag. */
const isDrawn = (open: Map<string, number>) => Boolean(open.get("svg") || open.get("math"))
const endsWithSlash = (html: string, from: number) => html[html.indexOf(">", from) - 1] === "/"
