/*
 * Rebuilds the HTML that a Markdown editor shows as an element between the visible texts of its
 * tags. Both texts are taken out of a copy, the editor's own markup is removed, and the attributes
 * written in the opening tag replace those of the element shown. Whichever way is taken, the
 * result passes through sanitizeHtml.
 */
import {sanitizeHtml} from "../sanitize"
import {restoreHtmlSources} from "./elements"

const editorAttributes = ["md-inline", "mdtype", "cid", "tail", "contenteditable", "spellcheck"]
const editorClass = /^md-(?:plain|expand|focus|meta|before|after|raw-inline)$/

function removeBoxSizing(element: HTMLElement) {
  const {style} = element
  if (!style?.boxSizing) return
  style.removeProperty("box-sizing")
  // Iterating a style declaration gives the names of its properties, from which the remaining
  // declarations are written anew with their priorities.
  const declarations = Array.from(style, name => {
    const priority = style.getPropertyPriority(name)
    return `${name}:${style.getPropertyValue(name).trim()}${priority && ` !${priority}`}`
  })
  if (declarations.length) element.setAttribute("style", declarations.join(";"))
  else element.removeAttribute("style")
}

function removeEditorMarkup(element: HTMLElement) {
  for (const name of editorAttributes) element.removeAttribute(name)
  const classes = Array.from(element.classList)
  const kept = classes.filter(name => !editorClass.test(name))
  if (!kept.length) element.removeAttribute("class")
  else if (kept.length < classes.length) element.className = kept.join(" ")
  removeBoxSizing(element)
}

/** Removes an element and answers its text: the raw tag that the other editor shows there. */
function takeText(root: Element, selector: string): string {
  const element = root.querySelector(selector)
  element?.remove()
  return element?.textContent ?? ""
}

/** The HTML that raw inline HTML of another Markdown editor stands for. */
export function cleanForeignInlineHtml(element: Element): string {
  const copy = element.cloneNode(true) as HTMLElement
  restoreHtmlSources(copy)
  // Both tags must be taken before removeEditorMarkup runs, since it strips the classes that these
  // selectors look for.
  const openingTag = takeText(copy, ".md-before.md-raw-inline")
  const closingTag = takeText(copy, ".md-after.md-raw-inline")
  for (const plain of copy.querySelectorAll('span[md-inline="plain"],span.md-plain'))
    plain.replaceWith(...plain.childNodes)
  for (const child of copy.querySelectorAll<HTMLElement>("*")) removeEditorMarkup(child)

  if (openingTag) {
    const template = copy.ownerDocument.createElement("template")
    template.innerHTML = openingTag
    const raw = template.content.firstElementChild
    const first = copy.firstElementChild
    // Without a matching element in the copy, for instance when it holds just text, the tags are
    // put around the content as written: <u>, "a" and </u> give <u>a</u>.
    if (raw?.nodeName !== first?.nodeName) return sanitizeHtml(openingTag + copy.innerHTML + closingTag)
    if (raw && first) {
      for (const {name} of Array.from(first.attributes)) first.removeAttribute(name)
      for (const {name, value} of Array.from(raw.attributes)) first.setAttribute(name, value)
    }
  }
  return sanitizeHtml(copy.innerHTML)
}
