/** Attributes by which elements load pictures as soon as they show. */
const pictureAttributes = ["src", "srcset", "poster", "background", "href", "xlink:href"]

/** An image keeps the address here until it is known whether its note lies on that machine, too. */
export const heldSource = "data-qz-source"

/**
 * Pages are files here. "//host/a.png" would be a file on another machine, and asking for it hands the user's login
 * over: in documents it is a web address. The same with backslashes can only mean that file, and doesn't load.
 */
export function keepOffOtherMachines(element: Element) {
  if (element.matches("a, area")) return
  for (const name of pictureAttributes) {
    const value = element.getAttribute(name)?.trim()
    if (!value || !/(?:^|,)\s*[\\/]{2}/.test(value)) continue
    if (name !== "srcset" && value.startsWith("//")) element.setAttribute(name, `https:${value}`)
    else {
      element.removeAttribute(name)
      if (element.matches("img") && name === "src") element.setAttribute(heldSource, value)
    }
  }
  if (!(element instanceof HTMLElement)) return
  const {style} = element
  for (const name of Array.from(style))
    if (/url\(\s*["']?\s*[\\/]{2}/.test(style.getPropertyValue(name))) style.removeProperty(name)
}
