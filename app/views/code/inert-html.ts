/** Nothing is loaded, nothing runs: only what stands in the file itself shows. */
const policy =
  "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; media-src data:; base-uri 'none'; form-action 'none'"

/**
 * What would run, lead away or ask the network in ways that no policy covers. Templates may become a part of the page,
 * with links that nobody has looked at, and animations change where a link leads.
 */
const active = [
  "script",
  "base",
  "link",
  "meta[http-equiv]",
  "iframe",
  "frame",
  "object",
  "embed",
  "template",
  "[attributeName*=href i]",
  "[attributeName*=target i]",
].join()

/**
 * An HTML file as a page that only shows itself. A sandboxed frame follows its links all the same, and then goes online:
 * links that lead out of the page ask for a new window, which the sandbox refuses.
 */
export function inertHtml(html: string): string {
  const {documentElement, head} = new DOMParser().parseFromString(html, "text/html")
  for (const element of documentElement.querySelectorAll(active)) element.remove()
  for (const link of documentElement.querySelectorAll("a, area")) {
    const target = link.getAttribute("href") ?? link.getAttribute("xlink:href")
    link.removeAttribute("ping")
    if (target?.trim().startsWith("#")) link.removeAttribute("target")
    else link.setAttribute("target", "_blank")
  }
  const meta = head.ownerDocument.createElement("meta")
  meta.httpEquiv = "Content-Security-Policy"
  meta.content = policy
  head.prepend(meta)
  return `<!doctype html>${documentElement.outerHTML}`
}
