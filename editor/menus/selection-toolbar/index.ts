/*
 * Shows a bar of format and style buttons at the selected text, as a plugin of the editor view.
 * Page events and editor updates ask for a refresh, which runs once in the next animation frame,
 * reads the selection anew and then shows or hides the bar. The selection found there is kept as
 * the shown one; buttons act while it is still valid, and an open palette lasts no longer than it
 * does. Hiding drops that selection and the palette but keeps the bar's element for the next time.
 */
import {type EditorView, type PluginValue, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import type {StyledProperty} from "../../commands"
import type {EditorContext} from "../../context"
import {isCommandEnabled, isSyntaxEnabled} from "../../markdown"
import {editorTexts} from "../../texts"
import {placeInWindow} from "../../window-place"
import {createFloating, createPart, floatingHostOf} from "../floating"
import {createColorPalette, createSizePalette} from "../palette"
import {applyStyle} from "../styles"
import {type SelectedText, selectedText} from "./selected-text"

const gap = 8

/** A small bar above selected text. The focus stays in the text. */
class SelectionToolbar implements PluginValue {
  private root?: HTMLElement
  private rootTheme?: string
  private palette?: HTMLElement
  private shown?: SelectedText
  /**
   * The refresh that is waiting; 0 stands for none, and cancelling it does nothing.
   */
  private frame = 0
  private readonly window: Window
  /** The mouse button is down: the selection isn't made yet. */
  private isPressed = false
  /**
   * Aborting it removes all listeners of the constructor at once.
   */
  private readonly listening = new AbortController()
  /** What each style button has chosen last. */
  private readonly chosen: Record<StyledProperty, string> = {
    color: "#000000",
    "background-color": "#ffff00",
    "font-size": "16px",
  }

  constructor(
    private readonly editor: EditorContext,
    private readonly view: EditorView,
  ) {
    const page = view.dom.ownerDocument
    const window = page.defaultView!
    this.window = window
    const {signal} = this.listening
    // Capturing matters for scroll, which doesn't bubble from an inner element up to the window,
    // and lets Escape be caught before handlers further in see it.
    const options = {capture: true, signal}
    const hide = () => this.hide()
    // Text selected in a table's cell is read from the page's own selection, which can change
    // without an update of the editor.
    page.addEventListener("selectionchange", () => this.refreshSoon(), {signal})
    page.addEventListener("pointerdown", event => this.onPress(event), options)
    // Listens on the window, so that a drag that ends outside the text is noticed too. A cancelled
    // pointer counts as released, or the bar would stay away until the next press and release.
    for (const type of ["pointerup", "pointercancel"])
      window.addEventListener(type, () => this.onRelease(), options)
    page.addEventListener("keydown", event => event.key === "Escape" && this.onEscape(event), options)
    for (const type of ["scroll", "resize"]) window.addEventListener(type, hide, options)
    // While capturing, the window also sees the blur of elements within it; those must not hide
    // the bar.
    window.addEventListener("blur", event => event.target === window && this.hide(), options)
    view.dom.addEventListener("qz-block-actions-hide", hide, {signal})
  }

  update({docChanged, selectionSet, focusChanged, transactions}: ViewUpdate) {
    if (docChanged || selectionSet || focusChanged || transactions.some(({reconfigured}) => reconfigured))
      this.refreshSoon()
  }

  private isOwn(target: Node) {
    return this.root?.contains(target) || this.palette?.contains(target)
  }

  private onPress({button, target}: PointerEvent) {
    const pressed = target as Element
    // Pressing the bar, its palette or a context menu must keep the shown selection, on which
    // their buttons act. The target can be the document, which has no closest method.
    if (this.isOwn(pressed) || pressed.closest?.(".qz-context-menu")) return
    // Just the main button makes a selection by dragging; with another one the bar hides and no
    // release is awaited.
    this.isPressed = button === 0
    this.hide()
  }

  /** Leaving a palette keeps the selection that it was opened for. */
  private onEscape(event: KeyboardEvent) {
    // With a palette open, Escape goes no further, so the editor can't react to it. Without one
    // the bar hides and the key takes its usual way.
    if (this.palette) {
      event.preventDefault()
      event.stopPropagation()
    }
    this.hide()
  }

  private onRelease() {
    if (!this.isPressed) return
    this.isPressed = false
    this.refreshSoon()
  }

  private refreshSoon() {
    // An unset preference counts as off. Hiding also cancels a refresh that was requested before
    // the switch.
    if (this.editor.preferences.selectionMenu !== true) return this.hide()
    // Replacing the waiting frame turns a burst of events into a single refresh.
    this.window.cancelAnimationFrame(this.frame)
    this.frame = this.window.requestAnimationFrame(() => this.refresh())
  }

  private refresh() {
    const text = this.isPressed ? undefined : selectedText(this.editor, this.view)
    if (!text) return this.hide()
    // A palette belongs to the selection that it was opened for.
    if (!this.shown?.isValid()) this.closePalette()
    // Replaced only after the check above, which has to judge the former selection.
    this.shown = text
    this.show(text)
  }

  private show({rect}: SelectedText) {
    const {editor} = this
    // A bar built for another theme is removed, which makes the next line build a new one, as it
    // also does the first time.
    if (this.rootTheme !== editor.theme) this.root?.remove()
    if (!this.root?.isConnected) this.root = this.build()
    const {root} = this
    for (const button of root.querySelectorAll<HTMLButtonElement>("button")) {
      const {command} = button.dataset
      // Buttons without a command set a style, which is written as an HTML span and so depends on
      // that syntax being allowed.
      button.disabled = command
        ? !isCommandEnabled(editor.syntaxOptions, command)
        : !isSyntaxEnabled(editor.syntaxOptions, "html", "span")
    }
    // Has to come before measuring, since an element that isn't rendered measures 0 by 0.
    root.classList.remove("hide")
    const {width, height} = root.getBoundingClientRect()
    // With a bar 40 high and a gap of 8, text at 60 puts the bar at 12, above it. Text at 50 would
    // leave 2, less than the gap, so the bar goes 8 below the text instead.
    const above = rect.top - height - gap
    placeInWindow(root, (rect.left + rect.right - width) / 2, above >= gap ? above : rect.bottom + gap)
  }

  private build(): HTMLElement {
    const {editor} = this
    const host = floatingHostOf(editor)
    this.rootTheme = editor.theme
    const {contextMenu, styles} = editorTexts(editor.preferences.locale)
    const {format} = contextMenu
    const root = createFloating(host, "qz-selection-toolbar")
    root.setAttribute("role", "toolbar")
    root.ariaLabel = format.title
    root.addEventListener("mousedown", event => event.preventDefault())
    const button = (text: string, title: string, run: (button: HTMLElement) => void) => {
      const element = host.page.createElement("button")
      Object.assign(element, {type: "button", textContent: text, title, ariaLabel: title})
      element.addEventListener("click", () => {
        // The document or the selection may have changed since the bar was last refreshed; the
        // click then does nothing.
        if (this.shown?.isValid()) run(element)
      })
      return element
    }
    const commands = [
      ["inline.bold", "B", format.bold],
      ["inline.italic", "I", format.italic],
      ["inline.underline", "U", format.underline],
      ["inline.strike", "S", format.strike],
      ["inline.highlight", "H", format.highlight],
      ["inline.code", "</>", format.code],
    ] as const
    for (const [id, text, title] of commands) {
      const element = button(text, title, () => editor.runCommand(id))
      // Read by show to enable or disable the button.
      element.dataset.command = id
      root.append(element)
    }
    root.append(createPart(host.page, "qz-selection-toolbar-separator"))
    const styleButton = (property: StyledProperty, text: string, title: string) => {
      const element = button(text, title, element => this.togglePalette(element, property))
      element.dataset.selectionStyle = property
      // The last choice lives in the toolbar object, so a rebuilt bar still shows it.
      element.style.setProperty("--qz-style-color", this.chosen[property])
      root.append(element)
    }
    styleButton("color", "A", styles.color)
    styleButton("background-color", "A", styles.background)
    styleButton("font-size", this.chosen["font-size"].replace("px", ""), styles.size)
    return root
  }

  private togglePalette(button: HTMLElement, property: StyledProperty) {
    // Has to be read first, because closePalette clears the mark on every button. A second click
    // on the same button thus closes its palette, and a click on another one switches.
    const wasOpen = button.dataset.open === "true"
    this.closePalette()
    if (wasOpen) return
    const host = floatingHostOf(this.editor)
    const {styles} = editorTexts(this.editor.preferences.locale)
    const choose = (value: string) => {
      this.chosen[property] = value
      if (property === "font-size") button.textContent = value.replace("px", "")
      else button.style.setProperty("--qz-style-color", value)
      this.closePalette()
      // Closing the palette leaves the shown selection in place, so there is still something to
      // style here.
      if (this.shown) applyStyle(this.shown, property, value)
    }
    this.palette =
      property === "font-size"
        ? createSizePalette(host, this.chosen[property], choose)
        : createColorPalette(host, styles, choose)
    button.dataset.open = "true"
    const {left, bottom} = button.getBoundingClientRect()
    placeInWindow(this.palette, left, bottom + 4)
  }

  private closePalette() {
    this.palette?.remove()
    this.palette = undefined
    for (const button of this.root?.querySelectorAll<HTMLElement>("[data-open]") ?? [])
      delete button.dataset.open
  }

  private hide() {
    // Otherwise a waiting refresh could bring the bar back right after it was hidden.
    this.window.cancelAnimationFrame(this.frame)
    this.closePalette()
    this.shown = undefined
    this.root?.classList.add("hide")
  }

  destroy() {
    // Once the listeners are gone, hide cancels the waiting frame, so no refresh runs for a
    // destroyed view.
    this.listening.abort()
    this.hide()
    this.root?.remove()
  }
}

/** Formats, colours and sizes above selected text, while the user wants them there. */
export const selectionToolbar = (editor: EditorContext) =>
  ViewPlugin.define(view => new SelectionToolbar(editor, view))
