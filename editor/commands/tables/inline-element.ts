// Formatting in the cells of HTML tables, which the browser edits.
import {elementOf, isElement} from "../../page-nodes"
import {caretHolder} from "../../visual"

const synonyms: Readonly<Record<string, string>> = {strong: "strong, b", em: "em, i"}

const paragraphs = "p, li, h1, h2, h3, h4, h5, h6, div:not(:has(p, li, div))"

const hasContent = (fragment: DocumentFragment) =>
  Boolean(fragment.textContent || fragment.querySelector("img, br"))

const elementAt = ({startContainer}: Range) => elementOf(startContainer)

/** A copy of what a range holds of an element, in the same formatting. */
function contentOf(element: Element, {startContainer, startOffset, endContainer, endOffset}: StaticRange) {
  const range = document.createRange()
  range.setStart(startContainer, startOffset)
  range.setEnd(endContainer, endOffset)
  let content: Node = range.cloneContents()
  for (let node: Node = range.commonAncestorContainer; node !== element; node = node.parentNode!) {
    if (!isElement(node)) continue
    const copy = node.cloneNode()
    copy.appendChild(content)
    content = copy
  }
  const fragment = document.createDocumentFragment()
  fragment.append(content)
  return fragment
}

/** Takes an element away from what is selected in it; the text around keeps it. */
function unwrap(element: Element, selected: Range): Range {
  const {startContainer, startOffset, endContainer, endOffset} = selected
  const whole = {
    startContainer: element,
    startOffset: 0,
    endContainer: element,
    endOffset: element.childNodes.length,
  }
  const rest = (range: Partial<StaticRange>) => {
    const content = contentOf(element, {...whole, ...range} as StaticRange)
    if (!hasContent(content)) return []
    const copy = element.cloneNode()
    copy.appendChild(content)
    return [copy]
  }
  const before = rest({endContainer: startContainer, endOffset: startOffset})
  const isCaret = selected.collapsed
  const nodes = isCaret
    ? [document.createTextNode(caretHolder)]
    : [...contentOf(element, selected).childNodes]
  const behind = rest({startContainer: endContainer, startOffset: endOffset})
  const range = document.createRange()
  range.selectNode(element)
  element.replaceWith(...before, ...nodes, ...behind)
  if (nodes.length) {
    range.setStartBefore(nodes[0]!)
    range.setEndAfter(nodes.at(-1)!)
  }
  if (isCaret) range.selectNodeContents(nodes[0]!)
  return range
}

function wrap(name: string, attributes: Readonly<Record<string, string>>, selected: Range): Range {
  const element = document.createElement(name)
  for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value)
  if (selected.collapsed) {
    element.append(caretHolder)
    // It keeps an empty line open, and would be a line break behind text.
    const line = elementAt(selected)?.closest(paragraphs)
    if (line && !line.textContent) line.querySelector("br")?.remove()
  } else element.append(selected.extractContents())
  selected.insertNode(element)
  const range = document.createRange()
  range.selectNodeContents(element)
  return range
}

/** Lets a range that holds nothing but an element begin and end in it. */
function enterOnlyElement(range: Range): Range {
  const {startContainer, startOffset, endContainer, endOffset} = range
  const only = startContainer.childNodes[startOffset]
  const isOnly = startContainer === endContainer && endOffset === startOffset + 1 && only?.firstChild
  if (!isOnly || !isElement(only)) return range
  range.selectNodeContents(only)
  return enterOnlyElement(range)
}

/** What a range holds of each paragraph: an inline element can't reach over their ends. */
function rangesInParagraphs(root: HTMLElement, range: Range): Range[] {
  const reached = Array.from(root.querySelectorAll(paragraphs)).filter(each => range.intersectsNode(each))
  const parts = reached.map(paragraph => {
    const part = document.createRange()
    part.selectNodeContents(paragraph)
    if (part.compareBoundaryPoints(Range.START_TO_START, range) < 0)
      part.setStart(range.startContainer, range.startOffset)
    if (part.compareBoundaryPoints(Range.END_TO_END, range) > 0)
      part.setEnd(range.endContainer, range.endOffset)
    return part
  })
  const filled = parts.filter(part => !part.collapsed)
  return (filled.length ? filled : [parts[0] ?? range]).map(enterOnlyElement)
}

/**
 * Puts the selected content of an editable element into an inline element, or takes it out of one. With attributes it
 * always gets an element of its own.
 */
export function toggleInlineElement(
  root: HTMLElement,
  name: string,
  attributes?: Readonly<Record<string, string>>,
): boolean {
  const selection = root.ownerDocument.getSelection()
  if (!selection?.rangeCount) return false
  const selected = selection.getRangeAt(0)
  if (!root.contains(selected.commonAncestorContainer)) return false
  const code = elementAt(selected)?.closest("code, pre")
  if (code && root.contains(code) && name !== "code") return false
  const {collapsed: isCaret, endContainer: end, endOffset: offset} = selected
  const isBackward = selection.anchorNode === end && selection.anchorOffset === offset
  const aroundAll = (range: Range) => {
    const around = attributes ? null : elementAt(range)?.closest(synonyms[name] ?? name)
    return around && root.contains(around) && around.contains(range.endContainer) ? around : undefined
  }
  const parts = rangesInParagraphs(root, selected)
  const isFormatted = parts.every(aroundAll)
  const done = parts.map(part => {
    const around = aroundAll(part)
    if (isFormatted) return unwrap(around!, part)
    return around ? part : wrap(name, attributes ?? {}, part)
  })
  const {startContainer, startOffset} = done[0]!
  const {endContainer, endOffset} = done.at(-1)!
  if (isCaret) selection.collapse(endContainer, endOffset)
  else if (isBackward) selection.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset)
  else selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
  root.dispatchEvent(new InputEvent("input", {bubbles: true, inputType: "formatBold"}))
  return true
}
