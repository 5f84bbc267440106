// Formatting in the cells of HTML tables, which the browser edits.

const synonyms: Readonly<Record<string, string>> = {strong: "strong, b", em: "em, i"}

const hasContent = (fragment: DocumentFragment) =>
  Boolean(fragment.textContent || fragment.querySelector("img, br"))

const elementAt = ({startContainer}: Range) =>
  startContainer instanceof Element ? startContainer : startContainer.parentElement

/** A copy of what a range holds of an element, in the same formatting. */
function contentOf(element: Element, {startContainer, startOffset, endContainer, endOffset}: StaticRange) {
  const range = document.createRange()
  range.setStart(startContainer, startOffset)
  range.setEnd(endContainer, endOffset)
  let content: Node = range.cloneContents()
  for (let node: Node = range.commonAncestorContainer; node !== element; node = node.parentNode!) {
    if (!(node instanceof Element)) continue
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
  const nodes = [...contentOf(element, selected).childNodes]
  const behind = rest({startContainer: endContainer, startOffset: endOffset})
  const range = document.createRange()
  range.selectNode(element)
  element.replaceWith(...before, ...nodes, ...behind)
  if (nodes.length) {
    range.setStartBefore(nodes[0]!)
    range.setEndAfter(nodes.at(-1)!)
  }
  return range
}

function wrap(name: string, attributes: Readonly<Record<string, string>>, selected: Range): Range {
  const element = document.createElement(name)
  for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value)
  element.append(selected.extractContents())
  selected.insertNode(element)
  const range = document.createRange()
  range.selectNodeContents(element)
  return range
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
  const end = selected.endContainer
  const code = elementAt(selected)?.closest("code, pre")
  if (!root.contains(selected.commonAncestorContainer)) return false
  if (code && root.contains(code) && name !== "code") return false
  const around = attributes ? null : elementAt(selected)?.closest(synonyms[name] ?? name)
  const isBackward = selection.anchorNode === end && selection.anchorOffset === selected.endOffset
  const isFormatted = around && root.contains(around) && around.contains(end)
  const {startContainer, startOffset, endContainer, endOffset} = isFormatted
    ? unwrap(around, selected)
    : wrap(name, attributes ?? {}, selected)
  if (isBackward && !selection.isCollapsed)
    selection.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset)
  else selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
  root.dispatchEvent(new InputEvent("input", {bubbles: true, inputType: "formatBold"}))
  return true
}
