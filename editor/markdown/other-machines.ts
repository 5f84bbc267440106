import {machineOf} from "../../packages/core"
import {withoutEscapes} from "./css-escapes"

/** Attributes by which elements load pictures as soon as they show. */
const pictureAttributes = ["src", "srcset", "poster", "background", "href", "xlink:href"]

/** An image keeps the address here until it is known whether its note lies on that machine, too. */
export const heldSource = "data-qz-source"

/** Whether a page, which is a file here, would look for the address on another machine. */
function leadsAway(address: string): boolean {
  // As browsers read it: "\" is "/", and control characters don't count.
  const plain = address.replace(/^[\0- ]+|[\t\n\r]/g, "").replaceAll("\\", "/")
  return machineOf(plain.replace(/^file:(?:\/\/(?=\/(?!\/)))?/i, "")) !== undefined
}

/** All that may be an address in a style: texts, and what stands in "url(…)". */
const addressesIn = (style: string) =>
  Array.from(withoutEscapes(style).matchAll(/(?:url\(\s*|["'])([^"')]*)/gi), ([, address]) => address!)

/**
 * Pages are files here. "//host/a.png" would be a file on another machine, and asking for it hands the user's login
 * over: in documents it is a web address. The same with backslashes can only mean that file, and doesn't load.
 */
export function keepOffOtherMachines(element: Element) {
  if (element.matches("a, area")) return
  for (const name of pictureAttributes) {
    const value = element.getAttribute(name)?.trim()
    if (!value || !(name === "srcset" ? value.split(/[\s,]+/) : [value]).some(leadsAway)) continue
    if (name !== "srcset" && /^\/\/[^\\/]/.test(value)) element.setAttribute(name, `https:${value}`)
    else {
      element.removeAttribute(name)
      if (element.matches("img") && name === "src") element.setAttribute(heldSource, value)
    }
  }
  const {style} = element as Element & Partial<ElementCSSInlineStyle>
  if (!style) return
  for (const name of Array.from(style))
    if (addressesIn(style.getPropertyValue(name)).some(leadsAway)) style.removeProperty(name)
}
