import type {EditorView} from "@codemirror/view"
import chevron from "lucide-static/icons/chevron-right.svg?raw"
import type {EditorContext} from "../../context"
import {editorTexts} from "../../texts"
import {BlockWidget} from "../live-blocks/block-widget"
import type {Entry, LiveBlock} from "../live-blocks/live-block"
import {focusWidget} from "../navigation/focus-widget"
import {bindBlockWidgetKeys} from "../navigation/widget-keys"
import {foldAt} from "./fold-state"
import {unfold} from "./unfold"

/** A line that says what is folded, and shows it on a click. */
export function createPlaceholder(label: string, locale: string | undefined, expand: () => void) {
  // Browsers give no input method to a real button.
  const button = document.createElement("div")
  button.role = "button"
  button.tabIndex = 0
  button.className = "qz-block-fold-placeholder"
  button.title = editorTexts(locale).blockActions.expand
  button.setAttribute("aria-label", `${button.title}: ${label}`)
  // This replaces all children of the button, so the label has to be appended after it.
  button.innerHTML = chevron
  const text = document.createElement("span")
  text.textContent = label
  button.append(text)
  // The editor keeps its selection.
  button.addEventListener("mousedown", event => event.preventDefault())
  button.addEventListener("click", expand)
  button.addEventListener("keydown", event => {
    // Enter and Space pressed while an input method is composing belong to that method and must
    // not unfold.
    if (event.isComposing || !["Enter", " "].includes(event.key)) return
    event.preventDefault()
    // Listeners added to the button later, and those of the editor around it, don't get the key a
    // second time.
    event.stopImmediatePropagation()
    expand()
  })
  return button
}

/** Stands in place of a folded block. */
export class FoldPlaceholderWidget extends BlockWidget {
  protected readonly guessedHeight = 40

  constructor(
    editor: EditorContext,
    readonly label: string,
  ) {
    super(editor)
  }

  get measurementKey() {
    return "fold"
  }

  override eq({label}: FoldPlaceholderWidget) {
    // With equal labels CodeMirror can keep the element it has when the decorations are built
    // anew.
    return label === this.label
  }

  protected bringToLife(view: EditorView) {
    return new FoldPlaceholder(view, this)
  }
}

class FoldPlaceholder implements LiveBlock {
  readonly dom = document.createElement("div")
  private readonly button: HTMLElement

  constructor(
    private readonly view: EditorView,
    {editor, label}: FoldPlaceholderWidget,
  ) {
    const {dom} = this
    const expand = () => unfold(view, view.posAtDOM(dom))
    this.button = createPlaceholder(label, editor.preferences.locale, expand)
    dom.className = "qz-block-widget"
    dom.append(this.button)
    bindBlockWidgetKeys(editor, view, this.button, () => this.range, expand)
  }
  private get range() {
    const position = this.view.posAtDOM(this.dom)
    // Where no fold is found, the result is an empty range at the element, so callers get a range
    // in either case.
    return foldAt(this.view.state, position) ?? {from: position, to: position}
  }

  /** The label is all that it shows. */
  update() {
    return false
  }

  enter({fromBelow}: Entry) {
    return focusWidget(this.view, this.button, fromBelow)
  }

  destroy() {}
}
