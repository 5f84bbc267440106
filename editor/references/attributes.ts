import type {EditorWith} from "../context"
import {wikiHref} from "../markdown"
import type {Reference} from "../options"

/** The address under which a reference is opened. */
const referenceHref = ({syntax, target}: Reference) => (syntax === "wiki" ? wikiHref(target) : target)

/** The attributes by which link clicks, previews and status marks know what an element refers to. */
export function referenceAttributes(reference: Reference): Record<string, string> {
  const {syntax, target, sourceHref} = reference
  return {
    "data-href": referenceHref(reference),
    "data-reference-syntax": syntax,
    "data-reference-target": target,
    ...(sourceHref !== undefined && {"data-reference-source": sourceHref}),
    ...(syntax === "wiki" && {"data-qz-wiki": "true", "data-wiki-path": target}),
  }
}

/** Leaves alone what is so already: for each attribute that is set, browsers look for styles that depend on it. */
export function setAttributes(element: Element, attributes: Record<string, string>) {
  for (const [name, value] of Object.entries(attributes))
    if (element.getAttribute(name) !== value) element.setAttribute(name, value)
}

export const setReferenceAttributes = (element: Element, reference: Reference) =>
  setAttributes(element, referenceAttributes(reference))

/** What an element refers to, if anything. Links without attributes of ours count by their address. */
export function readReferenceAttributes(element: Element): Reference | undefined {
  const attribute = (name: string) => element.getAttribute(name) || undefined
  const isWiki =
    element.getAttribute("data-reference-syntax") === "wiki" || element.hasAttribute("data-qz-wiki")
  const written = attribute("data-reference-target")
  const target = isWiki
    ? (attribute("data-wiki-path") ?? written)
    : (written ?? attribute("href") ?? attribute("data-href"))
  if (target === undefined) return
  const sourceHref = attribute("data-reference-source")
  return {target, syntax: isWiki ? "wiki" : "markdown", ...(sourceHref !== undefined && {sourceHref})}
}

/** Follows a reference: within the document by the editor itself, elsewhere by the application. */
export function routeReferenceOpen(
  editor: EditorWith<"navigateToHeading" | "referenceOptions">,
  {target, syntax, sourceHref}: Reference,
) {
  if (target.startsWith("#") && sourceHref === undefined) return void editor.navigateToHeading(target)
  editor.referenceOptions.onOpenReference?.(target, syntax === "wiki" ? syntax : undefined, sourceHref)
}
