import {withoutEscapes} from "./css-escapes"

const isForeign = (value: string) => /url\(\s*["']?(?!["']?#)/i.test(value)

/** Attributes of drawings that may name another document, which the browser would fetch. */
const paintAttributes = new Set([
  "clip-path",
  "cursor",
  "fill",
  "filter",
  "marker-end",
  "marker-mid",
  "marker-start",
  "mask",
  "stroke",
])

function removeForeignStyles(element: HTMLElement) {
  const {style} = element
  const foreign = Array.from(style).filter(name => {
    const isPicture = !name.startsWith("--") && name.includes("image")
    return !isPicture && isForeign(withoutEscapes(style.getPropertyValue(name)))
  })
  for (const name of foreign) style.removeProperty(name)
}

/** A stylesheet's rules but for those that name another document. Imports aren't rules here. */
function withoutForeignRules(text: string): string {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(text)
  return Array.from(sheet.cssRules, rule => rule.cssText)
    .filter(rule => !isForeign(rule))
    .join("\n")
}

/**
 * Keeps an element from fetching anything by itself but pictures. Videos and sounds load when the user plays them.
 */
export function preventLoading(element: Element) {
  const {nodeName} = element
  if (nodeName === "VIDEO" || nodeName === "AUDIO") {
    element.setAttribute("preload", "none")
    element.removeAttribute("autoplay")
  } else if (nodeName === "TRACK") element.removeAttribute("default")
  else if (nodeName.toUpperCase() === "STYLE") element.textContent = withoutForeignRules(element.textContent)

  // An escape may hide the name of the function: "\75rl(…)".
  for (const {name, value} of Array.from(element.attributes)) {
    if (!/url|\\/i.test(value)) continue
    if (name === "style") removeForeignStyles(element as HTMLElement)
    else if (paintAttributes.has(name) && (isForeign(value) || value.includes("\\")))
      element.removeAttribute(name)
  }
}
