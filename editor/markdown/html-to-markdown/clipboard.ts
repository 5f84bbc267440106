/*
 * Turns an HTML string into a detached tree that holds little more than what the converter can
 * write as Markdown. Formulas, previewed links and raw HTML of other editors are read first, while
 * the scripts, classes and attributes that mark them are still there; each becomes a span or div
 * whose data-qz attribute carries its source. Then the tree is sanitized, stripped of foreign
 * attributes, and its formats are flattened and joined. The order matters: each step needs marks
 * that a later one takes away, or neighbours that an earlier one has brought together.
 */
import {sanitizeHtml} from "../sanitize"
import {wikiLinkAt} from "../wiki/link"
import {serializeWikiLink} from "../wiki/target"
import {
  definitionMarker,
  displayedFormula,
  droppedElements,
  foreignInlineHtml,
  foreignMath,
  hasSemanticSource,
  semanticSourceAttributes,
  typesetFormula,
  typesetMath,
} from "./elements"
import {cleanForeignInlineHtml} from "./foreign-html"
import {texOf} from "./mathml"

/**
 * Without the source attributes in this set, reduceAttributes would strip them before it looks for
 * a source, and a formula's span would be unwrapped to its bare text.
 */
const keptEverywhere = new Set<string>(["dir", "lang", ...semanticSourceAttributes])

/**
 * The keys are upper case as nodeName is for HTML elements. A tag that isn't listed keeps just
 * what is kept everywhere.
 */
const allowedHtmlAttributes: Record<string, string[]> = {
  A: ["href", "title"],
  IMG: ["src", "alt", "title", "width", "height"],
  OL: ["start"],
  LI: ["value"],
  INPUT: ["type", "checked"],
  CODE: ["class"],
  TABLE: ["data-qz-table-format"],
  TD: ["rowspan", "colspan", "align"],
  TH: ["rowspan", "colspan", "align"],
  COL: ["span"],
}

const unwrap = (element: Element) => element.replaceWith(...element.childNodes)

/** The elements below a root, the innermost before those around them. */
const inside = (root: ParentNode, selector: string) =>
  Array.from(root.querySelectorAll<HTMLElement>(selector)).reverse()

/** Replaces an element by one that names its source. */
function replaceBySource(
  element: Element,
  attribute: string,
  source: string,
  text: string,
  name: "span" | "div" = "span",
) {
  const named = element.ownerDocument.createElement(name)
  named.setAttribute(attribute, source)
  // A converter drops elements without text.
  named.textContent = text
  element.replaceWith(named)
}

/**
 * The element's name decides the layout later: the rule for sources puts blank lines around a
 * div's source and leaves a span's in its line. So x^2 becomes $x^2$ within the text, or stands
 * between two lines of $$.
 */
function replaceByFormula(element: Element, tex: string, isBlock: boolean) {
  const markdown = isBlock ? `$$\n${tex}\n$$` : `$${tex}$`
  replaceBySource(element, "data-qz-math-source", markdown, tex, isBlock ? "div" : "span")
}

function readForeignMath(root: ParentNode) {
  for (const element of root.querySelectorAll(foreignMath)) {
    // The type is compared by its beginning, since displayed formulas have "math/tex;
    // mode=display". This must happen before sanitizing, which drops scripts.
    const source =
      element.querySelector('script[type^="math/tex"]') ??
      element.querySelector(".md-rawblock-input,.md-math-container")
    const tex = source?.textContent?.trim()
    if (tex) replaceByFormula(element, tex, element.nodeName === "DIV")
  }
}

/** Web pages hold a formula several times: as it looks, for screen readers, and perhaps what it was typeset from. */
function readTypesetMath(root: ParentNode) {
  for (const math of root.querySelectorAll(typesetMath)) {
    // The outermost wrapper is replaced, so that the other renderings of the same formula go with
    // it.
    const formula = math.closest(displayedFormula) ?? math.closest(typesetFormula) ?? math
    const source = math.querySelector('annotation[encoding="application/x-tex"]')?.textContent
    const tex = (source ?? math.getAttribute("alt") ?? texOf(math)).trim()
    // A wrapper can hold both a math element and a picture. The first of them replaces the
    // wrapper, and the second then finds a wrapper that is no longer in the tree.
    if (!tex || !root.contains(formula)) continue
    const isDisplayed = formula.matches(displayedFormula) || math.getAttribute("display") === "block"
    const isInCell = formula.closest("td, th") !== null
    // A block needs lines of its own, which neither a table cell nor a heading has, so there a
    // displayed formula is written inline.
    const isBlock = isDisplayed && !isInCell && !formula.closest("h1, h2, h3, h4, h5, h6")
    const content = tex.replace(/^\{\\displaystyle (.*)\}$/s, "$1")
    const text = isBlock ? content : content.replace(/\s+/g, " ")
    // Bars would part cells.
    replaceByFormula(formula, isInCell ? text.replace(/(?<!\\)\|/g, "\\vert ") : text, isBlock)
  }
}

/** Previews keep the addresses of files from the page, and show them as titles. */
function readPreviewedLinks(root: ParentNode) {
  for (const link of root.querySelectorAll("a[data-wiki-path]")) {
    const path = link.getAttribute("data-wiki-path")!
    const text = link.textContent ?? ""
    const plain = serializeWikiLink(path)
    // The short form is enough when it would show the same text: b shown as "b" gives [[b]], but
    // b#c shown as "d" gives [[b#c|d]].
    const source = wikiLinkAt(plain, 0)?.label === text ? plain : serializeWikiLink(path, text)
    replaceBySource(link, "data-qz-wiki-source", source, text)
  }
  for (const element of root.querySelectorAll("[data-qz-local-path]"))
    element.setAttribute(
      element.nodeName === "IMG" ? "src" : "href",
      element.getAttribute("data-qz-local-path")!,
    )
  // This comes after the local paths are written to href, so that a title that repeats such a path
  // is recognized too.
  for (const link of root.querySelectorAll("a[title]")) {
    const addresses = ["href", "data-reference-target"].map(name => link.getAttribute(name))
    if (addresses.includes(link.getAttribute("title"))) link.removeAttribute("title")
  }
}

/**
 * Turndown's rule for fenced blocks wants a code element as the first child of pre and reads the
 * language from its class. A pre without code gets one here; its line breaks become "\n" first,
 * because textContent passes over br.
 */
function prepareCodeBlock(pre: HTMLElement) {
  let code = pre.querySelector(":scope > code")
  if (!code) {
    for (const lineBreak of pre.querySelectorAll("br")) lineBreak.replaceWith("\n")
    code = pre.ownerDocument.createElement("code")
    code.textContent = pre.textContent
    pre.replaceChildren(code)
  }
  const language = pre.getAttribute("lang") || pre.getAttribute("data-language")
  if (language && !/\blanguage-/.test(code.className)) code.className = `language-${language}`
}

function reduceAttributes(element: HTMLElement) {
  const tag = element.nodeName
  if (tag === "TD" || tag === "TH") {
    // The style has to be read before the loop below removes it. Values such as "justify" have no
    // pipe table counterpart and are dropped.
    const align = element.getAttribute("align") || element.style.textAlign
    if (/^(?:left|center|right)$/.test(align)) element.setAttribute("align", align)
    else element.removeAttribute("align")
  }
  const allowed = allowedHtmlAttributes[tag] ?? []
  // The live attribute list is copied, as removing from it during the walk would skip entries.
  for (const {name} of Array.from(element.attributes))
    if (!keptEverywhere.has(name) && !allowed.includes(name)) element.removeAttribute(name)
  if (tag === "CODE") {
    const language = Array.from(element.classList).find(name => /^language-[\w+-]+$/.test(name))
    if (language) element.className = language
    else element.removeAttribute("class")
  }
  if ((tag === "SPAN" || tag === "FONT") && !hasSemanticSource(element)) unwrap(element)
}

const formats = ["strong, b", "em, i", "del, s, strike", "mark", "code"]

/** Office programs write a format once for each of its pieces. The marks of two would stand in the text as such. */
function joinFormats(container: Element) {
  for (const format of formats)
    for (const element of container.querySelectorAll(format)) {
      if (element.closest("pre")) continue
      // Text between two elements, even a blank, ends the run. An element that was merged before
      // is still in the list, but has no sibling left and does nothing.
      for (let next = element.nextSibling; next instanceof Element && next.matches(format); ) {
        element.append(...next.childNodes)
        next.remove()
        next = element.nextSibling
      }
    }
}

/**
 * Cleans HTML of the clipboard: safe, without the looks of the page that it comes from, and with formulas and raw
 * HTML of other Markdown editors as sources. The result belongs to no page, so it loads nothing.
 */
export function prepareClipboardHtml(html: string): HTMLElement {
  const page = document.implementation.createHTMLDocument("")
  const container = page.createElement("div")
  container.innerHTML = html
  // The value of this attribute is later written out as it is, so one that came with the input
  // must not survive. Those set below come from cleanForeignInlineHtml.
  for (const element of container.querySelectorAll("[data-qz-html-source]"))
    element.removeAttribute("data-qz-html-source")
  readForeignMath(container)
  readTypesetMath(container)
  readPreviewedLinks(container)
  // Going from the inside out, an outer element meets inner ones that are already sources and puts
  // their HTML back while it is cleaned.
  for (const element of inside(container, foreignInlineHtml))
    replaceBySource(element, "data-qz-html-source", cleanForeignInlineHtml(element), "html")

  container.innerHTML = sanitizeHtml(container.innerHTML)
  for (const element of container.querySelectorAll(droppedElements)) element.remove()
  // The class that marks a definition is lost in reduceAttributes, so an attribute takes over its
  // role before that.
  for (const marker of container.querySelectorAll(definitionMarker))
    marker.setAttribute("data-qz-definition-marker", "true")
  for (const pre of container.querySelectorAll("pre")) prepareCodeBlock(pre)
  for (const element of inside(container, "*")) reduceAttributes(element)
  for (const element of inside(container, ":is(strong, b) :is(strong, b), :is(em, i) :is(em, i)"))
    unwrap(element)
  joinFormats(container)
  // Unwrapping leaves neighbouring text nodes, and Turndown escapes node by node: "1" and ". a"
  // apart would not be seen as the beginning of an item.
  container.normalize()
  return container
}
