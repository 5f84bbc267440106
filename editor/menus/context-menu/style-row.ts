/*
 * Builds the row of buttons for text colour, background and size that tops the context menu. Each
 * button shows the style now in force and opens a palette through the menu; a value chosen there
 * goes to applyStyle() for the place that the menu was opened on. All three are disabled together
 * where a styled span can't be written.
 */
import type {StyledProperty} from "../../commands"
import {isSyntaxEnabled} from "../../markdown"
import {editorTexts} from "../../texts"
import {createPart, floatingHostOf} from "../floating"
import {createColorPalette, createSizePalette} from "../palette"
import {applyStyle, currentSpanStyle} from "../styles"
import type {MenuStack} from "./menu-stack"
import type {MenuPlace} from "./place"

/** The buttons above the menu's entries that colour and size the text. */
export function createStyleRow(place: MenuPlace, menu: MenuStack): HTMLElement {
  const {editor, isInCode} = place
  const host = floatingHostOf(editor)
  const texts = editorTexts(editor.preferences.locale).styles
  const current = currentSpanStyle(editor.view)
  const isDisabled =
    editor.isReadOnly() ||
    editor.composing ||
    isInCode ||
    !isSyntaxEnabled(editor.syntaxOptions, "html", "span")
  // Takes the property first and the value later, so one function serves all three palettes. The
  // menu is closed before the style is applied.
  const choose = (property: StyledProperty) => (value: string) => {
    menu.close()
    applyStyle(place, property, value)
  }
  // The palette comes as a function, so none is built along with the row. A tabIndex of -1 keeps
  // the button out of the Tab order.
  const button = (control: string, title: string, content: string, create: () => HTMLElement) => {
    const element = host.page.createElement("button")
    Object.assign(element, {type: "button", title, textContent: content, disabled: isDisabled, tabIndex: -1})
    element.className = "qz-style-button"
    element.ariaLabel = title
    element.dataset.styleControl = control
    element.addEventListener("click", () => menu.togglePalette(element, create))
    return element
  }
  // Without a font size of its own the text counts as 16px, which is both the button's caption and
  // the size handed to the palette.
  const size = current.get("font-size") ?? "16px"
  const color = button("color", texts.color, "A", () => createColorPalette(host, texts, choose("color")))
  color.style.setProperty("--qz-style-color", current.get("color") ?? "currentColor")
  const background = button("background", texts.background, "", () =>
    createColorPalette(host, texts, choose("background-color")),
  )
  background.style.setProperty("--qz-style-color", current.get("background-color") ?? "var(--qz-bg)")
  return createPart(
    host.page,
    "qz-context-menu-styles",
    color,
    background,
    button("size", texts.size, size, () => createSizePalette(host, size, choose("font-size"))),
  )
}
