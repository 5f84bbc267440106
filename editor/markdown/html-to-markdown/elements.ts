/** Attributes that hold the Markdown or HTML that an element stands for, the strongest first. */
export const sourceAttributes = ["data-qz-html-source", "data-qz-math-source", "data-qz-wiki-source"] as const

/** All attributes that tell what an element stands for. */
export const semanticSourceAttributes = [
  ...sourceAttributes,
  "data-qz-footnote",
  "data-tag",
  "data-qz-definition-marker",
] as const

// How other Markdown editors mark formulas and raw HTML on the clipboard.
export const foreignMath =
  'span[md-inline="inline_math"],span.md-inline-math,div[mdtype="math_block"],div.md-math-block,div.math.math-block'

// How web pages mark formulas that they have typeset.
export const typesetMath = "math,img.mwe-math-fallback-image-inline,img.mwe-math-fallback-image-display"
export const typesetFormula = ".katex,.mwe-math-element,mjx-container"
export const displayedFormula =
  '.katex-display,.mwe-math-element:has(.mwe-math-fallback-image-display),mjx-container[display="true"]'

export const foreignInlineHtml = 'span[md-inline="html_inline"],span.md-html-inline'

export const definitionMarker = ".qz-footnote-definition-marker"

/** What a copied page holds beside its text. */
export const droppedElements = ".footnote-backref,br.Apple-interchange-newline"

const semanticSource = [
  foreignMath,
  foreignInlineHtml,
  definitionMarker,
  ...semanticSourceAttributes.map(name => `[${name}]`),
].join()

/** Whether an element says by itself what its Markdown is, so that its plain text isn't enough. */
export const isSemanticSourceElement = (element: Element) => element.matches(semanticSource)

export const hasSemanticSource = (element: Element) =>
  semanticSourceAttributes.some(name => element.hasAttribute(name))

/** Puts the HTML back that elements below the root stand for. */
export function restoreHtmlSources(root: Element) {
  for (const element of root.querySelectorAll("[data-qz-html-source]")) {
    const template = root.ownerDocument.createElement("template")
    template.innerHTML = element.getAttribute("data-qz-html-source")!
    element.replaceWith(template.content)
  }
}

/** An element as HTML, with the sources in it restored. */
export function restoredHtml(element: Element): string {
  const copy = element.cloneNode(true) as Element
  restoreHtmlSources(copy)
  return copy.outerHTML
}
