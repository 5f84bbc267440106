import {wikiHref} from "../markdown"
import type {Reference} from "../options"

/** The address under which a reference is opened. */
export const referenceHref = ({syntax, target}: Reference) => (syntax === "wiki" ? wikiHref(target) : target)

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
