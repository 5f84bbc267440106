/*
 * Keeps a panel of tools in the scrolled element, over the block of code that is being edited.
 * Updates of the editor set a timer, and when that fires, the focus and the caret decide whether
 * the panel stays, is built anew or goes. Its position is found apart from that, in the editor's
 * measuring phase. In between, the start of the block is carried through changes of the document,
 * so that a button finds its block as it stands when pressed.
 */
import {type EditorView, type PluginValue, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import {codeBlockSource} from "../../commands"
import type {EditorContext} from "../../context"
import {elementOf} from "../../page-nodes"
import {
  type CodeContext,
  codeBodyDocument,
  codeContextAt,
  setSourceRange,
  visualModeFacet,
} from "../../syntax"
import {editorTexts} from "../../texts"
import {createToolBar, CODE_TOOL_ICONS as icons} from "../../visual"
import {createLanguagePicker} from "./language-picker"

const gap = 6

/**
 * Pixels from the top left corner of the scrolled content, not of the window.
 */
interface Place {
  left: number
  top: number
}

/** Tools above the block of code that the caret stands in: its language, copying, deleting. */
class CodePopover implements PluginValue {
  private panel?: HTMLElement
  /** Start of the block that the tools are for. */
  private block = -1
  /** What the tools were made for. */
  private made = ""
  /**
   * One refresh waits at a time: a new request replaces the one before.
   */
  private timer?: ReturnType<typeof setTimeout>
  /**
   * Requests with the same key are merged, so several before one measuring phase place the panel
   * once. Reading the layout and writing styles are kept apart, as the editor's measuring demands.
   */
  private readonly measuring = {
    key: this,
    read: () => this.findPlace(),
    write: (place: Place | undefined) => this.move(place),
  }
  /** The panel grows when its parts have loaded. */
  private readonly sizes = new ResizeObserver(() => this.view.requestMeasure(this.measuring))

  constructor(
    private readonly editor: EditorContext,
    private readonly view: EditorView,
  ) {}

  private get hasFocus() {
    return this.panel?.contains(this.view.root.activeElement) === true
  }

  update({changes, docChanged, selectionSet, focusChanged, geometryChanged, transactions}: ViewUpdate) {
    // The 1 keeps the position with the block when text goes in right before it: with the block at
    // 10, three characters inserted at 10 make it 13. A block of -1 means that there is none.
    if (docChanged && this.block >= 0) this.block = changes.mapPos(this.block, 1)
    // Transactions without changes count too, as they can carry effects or reconfigure the editor.
    // A change of geometry alone just moves the panel.
    const isDue = docChanged || selectionSet || focusChanged || transactions.length > 0
    if (isDue) this.refreshSoon()
    else if (geometryChanged && this.panel) this.view.requestMeasure(this.measuring)
  }

  /** Not at once: the focus may be on its way into the panel. */
  private refreshSoon() {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.refresh())
  }

  /**
   * Reads the syntax anew at each call, since offsets kept from an earlier state would be wrong
   * after typing. A position of -1, one past the end and inline code give undefined.
   */
  private code(position = this.block): CodeContext | undefined {
    const {state} = this.view
    if (!state.facet(visualModeFacet) || position < 0 || position > state.doc.length) return
    const code = codeContextAt(state, position)
    return code?.inline ? undefined : code
  }

  private refresh() {
    const {editor, view} = this
    // The timer can fire after the editor has gone.
    if (editor.destroyed) return
    const {head} = view.state.selection.main
    // With the focus in the text, the caret chooses the block. With the focus in the panel, the
    // remembered block stays. With the focus elsewhere, the panel goes.
    const code = view.hasFocus ? this.code(head) : this.hasFocus ? this.code() : undefined
    if (!code) return this.remove()
    this.block = code.node.from
    const isDrawn = this.drawnTools() !== null
    const made = JSON.stringify([isDrawn, editor.isReadOnly(), editor.preferences.locale, code.language])
    // A panel with the focus isn't rebuilt, or the field would vanish while its language is typed:
    // each letter changes `made`. As `this.made` keeps the old value meanwhile, the first refresh
    // after the focus has left rebuilds it.
    if (!this.panel || (made !== this.made && !this.hasFocus)) {
      this.remove()
      // Set again, because `remove` has just made it -1.
      this.block = code.node.from
      this.made = made
      this.panel = this.build(isDrawn)
    }
    view.requestMeasure(this.measuring)
  }

  /** The tools of the drawing below the block's source, which has all but the language. */
  private drawnTools = () =>
    this.view.contentDOM.querySelector('.qz-rendered-block[data-render-editing="true"] > .qz-block-tools')

  private build(isDrawn: boolean): HTMLElement {
    const {editor, view} = this
    const texts = editorTexts(editor.preferences.locale)
    const isReadOnly = editor.isReadOnly()
    const panel = view.dom.ownerDocument.createElement("div")
    panel.className = "qz-code-popover"
    panel.dataset.qzEditorUi = "true"
    // Presses here are none on the text.
    for (const type of ["pointerdown", "mousedown"])
      panel.addEventListener(type, event => event.stopPropagation())
    panel.addEventListener("focusin", () => this.keepSource())
    panel.addEventListener("focusout", () => this.refreshSoon())
    const leave = () => view.focus()
    // The picker gets a function in place of the block, whose offsets move with each letter it
    // writes.
    if (!isReadOnly) panel.append(createLanguagePicker(editor, () => this.code(), leave))
    if (!isDrawn) panel.append(createToolBar(texts.codeTools.label, this.tools(isReadOnly)))
    // Inside the scrolled element the panel moves along with the text, without being placed again
    // for each scroll.
    view.scrollDOM.append(panel)
    this.sizes.observe(panel)
    return panel
  }

  /** While the language is written, the editor has no focus, and would close the source of a drawing. */
  private keepSource() {
    const node = this.code()?.node
    if (node) this.view.dispatch({effects: setSourceRange.of({from: node.from, to: node.to})})
  }

  private tools(isReadOnly: boolean) {
    const {editor, view} = this
    const {blockTools: texts} = editorTexts(editor.preferences.locale)
    // The block is looked up when the button is pressed, not when it is made. If it is gone by
    // then, the clipboard stays as it is.
    const copy = (read: (code: CodeContext) => string) => async () => {
      const code = this.code()
      if (code) await navigator.clipboard.writeText(read(code))
    }
    const remove = () => {
      const node = this.code()?.node
      if (node) editor.replaceRange(node.from, node.to, "")
      view.focus()
    }
    return [
      {
        action: "code-copy",
        icon: icons.copy,
        title: texts.copyText,
        done: texts.copied,
        copy: copy(code => codeBodyDocument(view.state, code).doc.toString()),
      },
      {
        action: "code-copy-block",
        icon: icons.copyBlock,
        title: texts.copyBlock,
        done: texts.copied,
        copy: copy(code => codeBlockSource(view.state, code)),
      },
      ...(isReadOnly ? [] : [{action: "code-delete", icon: icons.remove, title: texts.remove, run: remove}]),
    ]
  }

  /** Above the right end of the block's first line, in the coordinates of the scrolled page. */
  private findPlace(): Place | undefined {
    const {panel, view} = this
    const code = panel && this.code()
    // Lines above the viewport aren't drawn, so there is nothing to measure. Without a place,
    // `move` hides the panel.
    if (!code || code.from < view.viewport.from) return
    const {node} = view.domAtPos(code.from)
    const line = elementOf(node)?.closest(".cm-line")
    if (!line) return
    const {top, right} = line.getBoundingClientRect()
    const {width, height} = panel.getBoundingClientRect()
    const {scrollDOM} = view
    const page = scrollDOM.getBoundingClientRect()
    const edge = this.drawnTools()?.getBoundingClientRect().left
    // With the line's right end at 700, a panel 120 wide, the page at 100 and no sideways
    // scrolling, left is 480. With the line's top at 300, a height of 24, the page at 50 and 200
    // scrolled, top is 300 - 24 - 6 - 50 + 200 = 420.
    return {
      left: Math.max(4, (edge === undefined ? right : edge - gap) - width - page.left + scrollDOM.scrollLeft),
      top: Math.max(2, top - height - gap - page.top + scrollDOM.scrollTop),
    }
  }

  private move(place: Place | undefined) {
    const {panel} = this
    if (!panel) return
    // A panel hidden this way keeps its size, which the next measuring needs.
    panel.style.visibility = place ? "visible" : "hidden"
    if (!place) return
    panel.style.left = `${place.left}px`
    panel.style.top = `${place.top}px`
  }

  /**
   * Leaves `made` alone: without a panel, `refresh` builds one whatever it holds.
   */
  private remove() {
    this.sizes.disconnect()
    this.panel?.remove()
    this.panel = undefined
    this.block = -1
  }

  destroy() {
    clearTimeout(this.timer)
    this.remove()
  }
}

export const codePopover = (editor: EditorContext) => ViewPlugin.define(view => new CodePopover(editor, view))
