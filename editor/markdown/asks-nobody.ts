// Texts that somebody else proposes show without asking anybody for anything: an address can carry away what its writer
// has read as soon as a page loads it.
import {isLocalReference} from "../../packages/core"
import {type DiagramLanguage, diagrams} from "./diagrams"
import type {SyntaxOptions} from "./syntax-options"

/** Attributes by which a page fetches something as soon as it shows them. */
const loadingAttributes = ["src", "poster", "data", "background", "href", "xlink:href"]
const loadingElements = loadingAttributes.map(name => `[${name.replace(":", "\\:")}]`).join()
const pictures = "img, image, picture, source, video, audio, object, embed, iframe, input, track"

const isOutside = (address: string | null): address is string =>
  Boolean(address) && !/^\s*(?:data:|#)/i.test(address!) && !isLocalReference(address!)

function outsideAddress(element: Element): string | undefined {
  const candidates = element.getAttribute("srcset")?.split(/[\s,]+/) ?? []
  return [...loadingAttributes.map(name => element.getAttribute(name)), ...candidates].find(isOutside)
}

function linkTo(address: string, picture: Element) {
  const link = document.createElement("a")
  link.href = link.title = address
  link.textContent = picture.getAttribute("alt") || address
  return link
}

/** Safe HTML whose pictures from outside are links. */
export function linkOutsidePictures(html: string): string {
  // The content of a template loads nothing.
  const template = Object.assign(document.createElement("template"), {innerHTML: html})
  const {content} = template
  for (const element of content.querySelectorAll(`${loadingElements}, [srcset]`)) {
    const address = element.matches("a, area") ? undefined : outsideAddress(element)
    if (!address) continue
    const picture = element.matches(pictures) && (element.closest("picture, svg") ?? element)
    if (picture) picture.replaceWith(linkTo(address, element))
    else for (const name of loadingAttributes) element.removeAttribute(name)
  }
  // An escape may hide the name of the function: "\75rl(…)".
  for (const element of content.querySelectorAll("[style]"))
    if (/url|image|\\/i.test(element.getAttribute("style")!)) element.removeAttribute("style")
  for (const sheet of content.querySelectorAll("style, link")) sheet.remove()
  return template.innerHTML
}

/** Schemes and slashes, also as HTML, JSON and style sheets may spell them. */
const address = /\/\/|\\|(?:https?|wss?|ftp|file):|&(?:#|colon|sol|bsol|tab|newline)|#\w+;/i

/** Whether a text could name a place outside, in whichever of its languages. Blanks in an address don't count. */
const mayNameAddress = (text: string) => address.test(text.replace(/\s/g, ""))

/**
 * The switches under which a text shows so: what a server draws shows as source, and if the text may name an address,
 * so does what could load pictures by itself.
 */
export function askingNobody({html, special, ...options}: SyntaxOptions, text: string): SyntaxOptions {
  const isSafe = !mayNameAddress(text)
  const able = (item: boolean) => item && isSafe
  const drawn = Object.entries(diagrams).map(([language, {asks}]) => {
    const item = special.items[language as DiagramLanguage]
    return [language, asks === "nobody" ? item : asks === "named" && able(item)]
  })
  return {
    ...options,
    html: {...html, items: {...html.items, html_tables: able(html.items.html_tables)}},
    special: {...special, items: Object.fromEntries(drawn)},
  }
}
