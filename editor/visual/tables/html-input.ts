import {isSyntaxEnabled} from "../../markdown"
import {elementOf, isElement, isText, placeBehind, textsIn} from "../../page-nodes"
import {restoreLocalImages, showRenderedText} from "../../references"
import {editorTexts} from "../../texts"
import {caretRect} from "../navigation/caret-rect"
import {scrollCaretIntoView} from "../navigation/scroll-into-view"
import {
  type CaretPlace,
  type CaretStep,
  type CellInput,
  type CellInputOwner,
  isPointedTo,
  type Point,
} from "./cell-input"
import {showWikiSources, unwrapWikiLinks, wrapWikiLinks} from "./wiki-source"

const blocks = "p, div, pre, ul, ol, blockquote, table, h1, h2, h3, h4, h5, h6"
const objects = "img, svg, math, input, textarea, br, hr"

const styledText = "font, span[style]"

/** What a typed change is called in the framework's words. */
function userEventOf({inputType}: InputEvent) {
  if (inputType === "insertCompositionText") return "input.type.compose"
  if (inputType === "insertText") return "input.type"
  return inputType.startsWith("delete") ? "delete.backward" : "input"
}

/** Gives the caret a place between elements, or in one without text: the browser would put it into the text beside. */
export const caretHolder = "\u200b"

/** Takes them away, and the elements that have got no text. */
function removeCaretHolders(root: HTMLElement) {
  for (const text of textsIn(root).filter(({data}) => data.includes(caretHolder))) {
    text.data = text.data.replaceAll(caretHolder, "")
    for (
      let node: Node = text;
      node !== root && !node.textContent && !(isElement(node) && node.matches(blocks));
    ) {
      const parent: Node = node.parentNode!
      parent.removeChild(node)
      node = parent
    }
  }
  root.normalize()
}

const isEmptyLine = ({childNodes, textContent}: Element) =>
  !textContent && childNodes.length <= 1 && (childNodes[0]?.nodeName ?? "BR") === "BR"

/** A cell of an HTML table: its content itself, made editable. */
export class HtmlInput implements CellInput {
  readonly dom = document.createElement("div")
  composing = false
  /** The source and how the browser shows it: as long as that stays, so does the source. */
  private read = {source: "", html: ""}
  /** Whether the content had no paragraph of its own and was put into one, so that Enter makes another. */
  private isWrapped = false
  private releasePictures?: () => void
  /** The styled text that was there before the last change. */
  private styled = new Set<Element>()

  constructor(
    private readonly owner: CellInputOwner,
    source: string,
  ) {
    const {dom} = this
    const {preferences} = owner.editor
    dom.className = "qz-cell-input"
    dom.contentEditable = "true"
    dom.role = "textbox"
    dom.ariaLabel = editorTexts(preferences.locale).table.cell
    dom.spellcheck = preferences.spellcheck === true
    dom.addEventListener("beforeinput", event => {
      // The document has a history and formatting commands of its own, and these may be switched off.
      if (/^(?:history|format)/.test(event.inputType)) event.preventDefault()
      if (!this.composing) this.knowStyles()
    })
    dom.addEventListener("input", event => {
      if (this.composing) return
      if (event.isTrusted) this.removeNewStyles()
      const {focusNode} = dom.ownerDocument.getSelection()!
      if (focusNode && isText(focusNode) && focusNode.length > 1 && focusNode.data.startsWith(caretHolder))
        focusNode.deleteData(0, 1)
      this.onInput(userEventOf(event as InputEvent))
    })
    dom.ownerDocument.addEventListener("selectionchange", this.onSelect)
    dom.addEventListener("compositionstart", () => this.setComposing(true))
    dom.addEventListener("compositionend", () => this.setComposing(false))
    this.show(source)
  }

  private setComposing(composing: boolean) {
    const {editor} = this.owner
    this.composing = composing
    if (composing) {
      editor.composing = true
      this.knowStyles()
    } else {
      this.removeNewStyles()
      this.onInput("input.type.compose")
      editor.finishComposition()
    }
  }

  private knowStyles() {
    this.styled = new Set(this.dom.querySelectorAll(styledText))
  }

  /** The browser gives new text and joined lines the look of what stood there, in styles that nobody asked for. */
  private removeNewStyles() {
    const {dom, styled} = this
    const added = [...dom.querySelectorAll(styledText)].filter(element => !styled.has(element))
    // In place of styled text they are wanted.
    if (!added.length || [...styled].some(element => !dom.contains(element))) return
    const selection = dom.ownerDocument.getSelection()!
    const {focusNode, focusOffset} = selection
    for (const element of added) element.replaceWith(...element.childNodes)
    if (isText(focusNode) && dom.contains(focusNode)) selection.collapse(focusNode, focusOffset)
  }

  private get showsWikiLinks() {
    return isSyntaxEnabled(this.owner.editor.syntaxOptions, "extended", "wiki_links")
  }

  private onInput(userEvent: string) {
    if (this.showsWikiLinks) wrapWikiLinks(this.dom)
    this.owner.onInput(userEvent)
  }

  private readonly onSelect = () => {
    if (!this.composing) showWikiSources(this.dom)
  }

  private show(source: string) {
    const {dom} = this
    this.releasePictures?.()
    this.releasePictures = showRenderedText(this.owner.editor, dom, source)
    this.isWrapped = ![...dom.children].some(child => child.matches(blocks))
    if (this.isWrapped) {
      const paragraph = document.createElement("p")
      paragraph.append(...dom.childNodes)
      dom.append(paragraph)
    }
    // The browser has no place for a caret in a paragraph of nothing but blanks.
    for (const paragraph of dom.querySelectorAll("p"))
      if (!paragraph.textContent.trim() && !paragraph.querySelector(objects))
        paragraph.replaceChildren(document.createElement("br"))
    if (this.showsWikiLinks) wrapWikiLinks(dom)
    this.read = {source, html: this.content().innerHTML}
  }

  /** What was written, without what only shows it. */
  private content(): HTMLElement {
    const copy = this.dom.cloneNode(true) as HTMLElement
    restoreLocalImages(copy)
    unwrapWikiLinks(copy)
    // The browser writes a blank at an edge as one that doesn't break, and leaves it so.
    if (!/&nbsp;|\u00a0/.test(this.read.source))
      copy.innerHTML = copy.innerHTML.replace(/(?<! |&nbsp;)&nbsp;(?! |&nbsp;)/g, " ")
    if (!this.read.source.includes(caretHolder)) removeCaretHolders(copy)
    return copy
  }

  get source() {
    const {read, isWrapped} = this
    const dom = this.content()
    if (dom.innerHTML === read.html) return read.source
    const [first, second] = dom.childNodes
    const only = !second && isElement(first) ? first : undefined
    if (!first || (only && isEmptyLine(only))) return ""
    return isWrapped && only?.localName === "p" ? only.innerHTML : dom.innerHTML
  }

  setSource(source: string) {
    if (source === this.source) return
    this.show(source)
    this.placeCaret({edge: "end"})
  }

  focus() {
    this.dom.focus({preventScroll: true})
  }

  private select(range: Range, place?: CaretPlace) {
    const selection = this.dom.ownerDocument.getSelection()
    selection?.removeAllRanges()
    selection?.addRange(range)
    if (!place || !isPointedTo(place)) scrollCaretIntoView(this.dom)
  }

  selectAll() {
    const range = document.createRange()
    range.selectNodeContents(this.dom)
    this.select(range)
  }

  /** What is selected in the cell. */
  get selectedText(): string {
    const selection = this.dom.ownerDocument.getSelection()
    const text = selection && this.dom.contains(selection.anchorNode) ? selection.toString() : ""
    return text.replaceAll(caretHolder, "")
  }

  /** Whether nothing stands before the caret in its paragraph. */
  get isAtParagraphStart(): boolean {
    const selection = this.dom.ownerDocument.getSelection()
    const {focusNode, focusOffset, isCollapsed} = selection ?? {}
    if (!focusNode || !isCollapsed || !this.dom.contains(focusNode)) return false
    const element = elementOf(focusNode)
    const before = document.createRange()
    before.selectNodeContents(element?.closest("p") ?? this.dom)
    before.setEnd(focusNode, focusOffset!)
    return !before.toString() && !before.cloneContents().querySelector(objects)
  }

  /** The place of the text that is nearest to a point. */
  private caretAt({x, y}: Point): Range {
    const found = this.dom.ownerDocument.caretPositionFromPoint(x, y)
    const range = document.createRange()
    if (found && this.dom.contains(found.offsetNode)) range.setStart(found.offsetNode, found.offset)
    else range.selectNodeContents(this.dom.lastElementChild ?? this.dom)
    range.collapse(found !== null && this.dom.contains(found.offsetNode))
    return range
  }

  private edgeOf(edge: "start" | "end") {
    const range = document.createRange()
    let node: Node = this.dom
    while (node.lastChild) node = edge === "start" ? node.firstChild! : node.lastChild
    if (isText(node)) range.setStart(node, edge === "start" ? 0 : node.length)
    else if (edge === "end" && node.nodeName !== "BR") range.setStartAfter(node)
    else range.setStartBefore(node)
    return range
  }

  private placeBehind(count: number): Range {
    const place = placeBehind(textsIn(this.dom), count)
    if (!place) return this.edgeOf("end")
    const range = document.createRange()
    range.setStart(...place)
    return range
  }

  placeCaret(place: CaretPlace) {
    if ("anchor" in place) {
      const range = this.caretAt(place.anchor)
      const head = this.caretAt(place.head)
      this.select(range, place)
      this.dom.ownerDocument.getSelection()?.extend(head.startContainer, head.startOffset)
      return
    }
    if ("offset" in place) return this.select(this.placeBehind(place.offset))
    if ("formula" in place) return this.select(this.caretAt({x: place.x, y: place.rect.top}), place)
    this.select(this.edgeOf(place.edge))
    const line = caretRect(this.dom)
    if (place.x !== undefined && line) this.select(this.caretAt({x: place.x, y: line.top + line.height / 2}))
  }

  endsAt(step: CaretStep) {
    const selection = this.dom.ownerDocument.getSelection()
    if (!selection?.isCollapsed || !this.dom.contains(selection.focusNode)) return false
    const isBack = step === "left" || step === "up"
    if (step === "up" || step === "down") {
      const caret = caretRect(this.dom)
      if (!caret) return false
      const {top, bottom} = this.dom.getBoundingClientRect()
      const distance = isBack ? caret.top - top : bottom - caret.bottom
      return distance < caret.height / 2
    }
    const range = document.createRange()
    range.selectNodeContents(this.dom)
    if (isBack) range.setEnd(selection.focusNode!, selection.focusOffset)
    else range.setStart(selection.focusNode!, selection.focusOffset)
    const rest = range.cloneContents()
    const isLineBreakOnly = isEmptyLine(this.dom.lastElementChild ?? this.dom)
    return !range.toString() && (isLineBreakOnly || !rest.querySelector(objects))
  }

  destroy() {
    this.releasePictures?.()
    this.dom.ownerDocument.removeEventListener("selectionchange", this.onSelect)
    if (this.composing) this.setComposing(false)
  }
}
