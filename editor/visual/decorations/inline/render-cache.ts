import type {EditorWith} from "../../../context"
import type {MarkdownParser} from "../../../markdown"
import type {MarkdownIndex} from "../../../markdown/block-index/records"

const longestText = 4096
const longestHtml = 16384
/** Characters of texts and results that are kept; a text can have thousands of links. */
const capacity = 2_000_000

/** Rendered snippets of one editor, which the same visible lines ask for on every key press. */
export class RenderCache {
  private readonly html = new Map<string, string>()
  private readonly hrefs = new Map<string, string | undefined>()
  private readonly elements = new Map<string, Element | undefined>()
  private size = 0

  constructor(
    readonly parser: MarkdownParser,
    readonly references: MarkdownIndex["references"] | undefined,
  ) {}

  private remember<Value>(map: Map<string, Value>, text: string, value: Value, length: number) {
    this.size += text.length + length
    if (this.size > capacity) {
      for (const each of [this.html, this.hrefs, this.elements]) each.clear()
      this.size = 0
    }
    map.set(text, value)
  }

  /** The HTML of a text as inline Markdown. */
  inlineHtml(text: string): string {
    const known = this.html.get(text)
    if (known !== undefined) return known
    const html = this.parser.inline(text, undefined, this.references)
    if (text.length <= longestText && html.length <= longestHtml)
      this.remember(this.html, text, html, html.length)
    return html
  }

  /** The element that a pair of tags makes, as the sanitiser leaves it; nothing when it doesn't survive. */
  element(openTag: string, closeTag: string, name: string): Element | undefined {
    const text = openTag + closeTag
    if (this.elements.has(text)) return this.elements.get(text)
    const template = document.createElement("template")
    template.innerHTML = this.inlineHtml(`${openTag}x${closeTag}`)
    const first = template.content.firstElementChild
    const element = first?.localName === name ? first : undefined
    if (text.length <= longestText) this.remember(this.elements, text, element, text.length)
    return element
  }

  /** The address of the link that a text is, if it is safe. */
  href(text: string): string | undefined {
    if (this.hrefs.has(text)) return this.hrefs.get(text)
    const href = this.parser.inlineLink(text, this.references)?.href
    if (text.length <= longestText) this.remember(this.hrefs, text, href, href?.length ?? 0)
    return href
  }
}

type References = MarkdownIndex["references"]

/** Every key press brings a new index, mostly with the same definitions. */
function sameReferences(a: References | undefined, b: References | undefined) {
  if (a === b) return true
  if (!a || !b) return false
  const labels = Object.keys(a)
  return (
    labels.length === Object.keys(b).length &&
    labels.every(label => a[label]?.href === b[label]?.href && a[label]?.title === b[label]?.title)
  )
}

const caches = new WeakMap<object, RenderCache>()

export function renderCacheOf(
  editor: EditorWith<"parser">,
  document: MarkdownIndex | undefined,
): RenderCache {
  const references = document?.references
  let cache = caches.get(editor)
  if (cache?.parser !== editor.parser || !sameReferences(cache.references, references))
    caches.set(editor, (cache = new RenderCache(editor.parser, references)))
  return cache
}
