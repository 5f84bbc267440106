/*
 * Shows a document's front matter as a card whose properties can be edited in place.
 * `frontMatterBlock` puts a `FrontMatterWidget` in place of the text, or below it while the source
 * is shown. The widget is a snapshot of the source, and `FrontMatterCard` is the living element
 * that takes over newer widgets through `update`. An edit runs from `PropertyCells` through `edit`
 * into the document, and comes back to the cells as a new widget.
 */
import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../../context"
import {editFrontMatterProperty, frontMatterRange, parseFrontMatter} from "../../../markdown"
import {BlockWidget} from "../../live-blocks/block-widget"
import {focusQuietly} from "../../navigation/caret"
import {runHistoryKey} from "../../navigation/widget-keys"
import type {BlockKind} from "../pass"
import {RenderedBlock, type RenderedWidget} from "../rendered-block"
import {CODE_TOOL_ICONS as icons} from "../tool-icons"
import {PropertyCells, type PropertySource} from "./cells"

/** The properties that a document begins with: as a card, and as source above its title for who asks for it. */
export const frontMatterBlock: BlockKind = (pass, block) => {
  const {editor, state, list} = pass
  const {type, from, to} = block
  if (type !== "front_matter") return false
  const source = state.sliceDoc(from, to)
  const draw = (isPreview: boolean) => new FrontMatterWidget(editor, source, isPreview)
  if (pass.showsSource(block)) list.widget(to, draw(true), 1, {block: true})
  else list.replace({from, to, widget: draw(false)}, true)
  return true
}

const rowHeight = 30
const mostRows = 15

class FrontMatterWidget extends BlockWidget implements RenderedWidget {
  /**
   * Read once when the widget is made, so that `eq` and `update` can compare the old state with
   * the new one.
   */
  readonly isReadOnly = this.editor.isReadOnly()
  readonly locale = this.editor.preferences.locale

  constructor(
    editor: EditorContext,
    readonly source: string,
    readonly isPreview: boolean,
  ) {
    super(editor)
  }

  get sourceLength() {
    return this.source.length
  }

  /** The properties, and where in the source they stand. */
  get yaml() {
    // The source has to be front matter with its fences, as `frontMatterBlock` makes sure by the
    // block's type. For "---\na: 1\n---" `from` is 4, just behind the first line.
    const {bodyFrom, bodyTo} = frontMatterRange(this.source)!
    return {from: bodyFrom, text: this.source.slice(bodyFrom, bodyTo)}
  }

  get measurementKey() {
    // A preview leaves its source out of the key, so typing in the source above does not change
    // it.
    return `front-matter:${this.isPreview ? "" : this.source}`
  }

  protected get guessedHeight() {
    // The two fences are no rows: four lines with two properties give 78 + 30 * 2 = 138. From 15
    // rows on it stays at 528.
    return this.isPreview ? 54 : 78 + rowHeight * Math.min(mostRows, this.source.split("\n").length - 2)
  }

  override eq(other: FrontMatterWidget) {
    return (["source", "isPreview", "isReadOnly", "locale"] as const).every(
      field => other[field] === this[field],
    )
  }

  protected bringToLife(view: EditorView) {
    return new FrontMatterCard(view, this)
  }
}

class FrontMatterCard extends RenderedBlock<FrontMatterWidget> {
  private readonly heading = document.createElement("div")
  private readonly cells: PropertyCells

  constructor(view: EditorView, widget: FrontMatterWidget) {
    super(view, widget)
    const {dom, block, body, heading} = this
    dom.classList.add("qz-front-matter-widget")
    block.classList.add("qz-front-matter-card")
    block.dataset.renderKind = "front-matter"
    block.dataset.qzFrontMatter = "true"
    block.prepend(heading)
    heading.className = "qz-front-matter-header"
    body.classList.add("qz-front-matter-body")
    this.cells = new PropertyCells(body, this.properties)
    block.addEventListener("qz-editor-flush-input", () => this.cells.store())
    // `PropertyCells` added its own listener to the body first, so a key that it has handled
    // arrives here with its default prevented. An open textarea keeps its own undo; on a closed
    // cell the history keys go to the document.
    body.addEventListener("keydown", event => {
      if (event.defaultPrevented || event.target instanceof HTMLTextAreaElement) return
      if (!runHistoryKey(view, event)) return
      event.preventDefault()
      event.stopPropagation()
    })
    this.showCard()
  }

  /**
   * The cells get this object once and keep it. The getters ask `card.widget` each time, so after
   * an update they see the new source; plain values would stay at the first one.
   */
  private get properties(): PropertySource {
    const card = this
    return {
      get yaml() {
        return card.widget.yaml.text
      },
      get isReadOnly() {
        return card.widget.isReadOnly
      },
      get locale() {
        return card.widget.locale
      },
      edit: (index, column, text) => this.edit(index, column, text),
      setComposing: isComposing => {
        const {editor} = this.widget
        editor.composing = isComposing
        // The flag is cleared before this call, so the composition no longer counts as running
        // when it is finished.
        if (!isComposing) editor.finishComposition()
      },
      focus: () => focusQuietly(this.block),
    }
  }

  /**
   * Throws when the text can't be taken. The cells rely on that: they restore what they held as
   * stored and show the message in the cell.
   */
  private edit(index: number, column: "key" | "value", text: string) {
    const {editor, yaml} = this.widget
    const {from, to, insert} = editFrontMatterProperty(yaml.text, index, column, text)
    // The change is counted from the start of the properties. In a block at 0 whose properties
    // start at 4, a change from 3 to 4 becomes 7 to 8.
    const start = this.range.from + yaml.from
    // Hands over the text that it expects to replace. If the answer is false, nothing was stored,
    // and the cell has to hear of it.
    const isStored = editor.replaceRange(start + from, start + to, insert, yaml.text.slice(from, to))
    if (!isStored) throw new Error(this.texts.frontMatter.stale)
  }

  /** Writing before the first property would make text of them all. */
  protected override showSource() {
    const {from} = this.range
    super.showSource()
    this.view.dispatch({selection: {anchor: from + this.widget.yaml.from}})
  }

  /** With what is being typed. Where that can't be taken, its cell says why. */
  private async copy() {
    // The commit comes first, because it writes an open cell into the document. `this.widget` is
    // read after it and so has the source with that edit.
    if (!this.cells.commit()) throw new Error(this.texts.frontMatter.invalid)
    await navigator.clipboard.writeText(this.widget.source)
  }

  protected override get toolsLabel() {
    return this.texts.frontMatter.tools
  }

  protected get tools() {
    const {blockTools, frontMatter: texts} = this.texts
    const {isPreview, isReadOnly} = this.widget
    return [
      {
        action: "front-matter-source",
        icon: icons.code,
        title: isPreview ? texts.closeSource : isReadOnly ? texts.readSource : texts.editSource,
        isOn: isPreview,
        // Asks the widget at the time of the click, which may be a later one than the tools were
        // made from.
        run: () => (this.widget.isPreview ? this.hideSource() : this.showSource()),
      },
      {
        action: "front-matter-copy",
        icon: icons.copy,
        title: texts.copy,
        done: blockTools.copied,
        copy: () => this.copy(),
      },
      ...(isReadOnly
        ? []
        : [
            {
              action: "front-matter-delete",
              icon: icons.remove,
              title: texts.remove,
              run: () => this.remove(),
            },
          ]),
    ]
  }

  /**
   * Runs again on each update, so that a preview's body appears when its source stops parsing and
   * hides once it parses again.
   */
  private showCard() {
    const {card, title} = this.texts.frontMatter
    this.block.setAttribute("aria-label", card)
    this.heading.textContent = title
    // Beside its source the card says only what is wrong with that.
    const {isPreview, yaml} = this.widget
    this.body.hidden = isPreview && parseFrontMatter(yaml.text).error === undefined
  }

  override update(widget: FrontMatterWidget) {
    // A kept cell would not change its role, title and place in the tab order, since `render`
    // replaces only the content of cells.
    if (widget.isReadOnly !== this.widget.isReadOnly) return false
    super.update(widget)
    // Has to follow `super.update`, as the cells read the source through the card's current
    // widget.
    this.cells.render()
    this.showCard()
    return true
  }

  destroy() {}
}
