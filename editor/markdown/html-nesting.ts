/** Browsers look through all open elements at each tag: far deeper, a note of 100 kB takes them minutes. */
const mostOpen = 512

const tag = /<(\/?)([a-z][\w:-]*)/gi
const withoutEnd = /^(?:area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr)$/
/** They end where the next one begins. */
const endsItself = /^(?:li|p|t[dhr]|tbody|thead|tfoot|d[dt]|option|r[pt])$/

/** Whether more elements lie in each other than a browser can show in reasonable time. */
export function nestsTooDeep(html: string): boolean {
  if (html.length < mostOpen * "<b>".length) return false
  const open = new Map<string, number>()
  let depth = 0
  for (const found of html.matchAll(tag)) {
    const name = found[2]!.toLowerCase()
    if (withoutEnd.test(name) || endsItself.test(name)) continue
    const count = open.get(name) ?? 0
    if (found[1]) {
      if (!count) continue
      open.set(name, count - 1)
      depth--
    } else if (!isDrawn(open) || !endsWithSlash(html, found.index)) {
      open.set(name, count + 1)
      if (++depth > mostOpen) return true
    }
  }
  return false
}

/** Only in drawings and formulas an element may end in its own tag. */
const isDrawn = (open: Map<string, number>) => Boolean(open.get("svg") || open.get("math"))
const endsWithSlash = (html: string, from: number) => html[html.indexOf(">", from) - 1] === "/"
