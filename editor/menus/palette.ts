/*
 * Builds the two popups from which a colour or a font size is chosen. Each creator makes a
 * floating element, fills it with plain buttons and returns it; a click hands the value to the
 * caller's callback and leaves the popup as it is. Placing and removing the popup is therefore up
 * to the caller.
 */
import type {EditorTexts} from "../texts"
import {createFloating, createPart, type FloatingHost} from "./floating"
import {FONT_SIZES, STANDARD_COLORS, THEME_COLORS} from "./styles"

function createSwatch(page: Document, color: string, choose: (color: string) => void) {
  const swatch = page.createElement("button")
  Object.assign(swatch, {type: "button", title: color, tabIndex: -1})
  swatch.className = "qz-swatch"
  swatch.style.setProperty("--qz-swatch", color)
  swatch.addEventListener("click", () => choose(color))
  return swatch
}

/** A popup above the page that leaves the focus in the text. */
function createPalette(host: FloatingHost) {
  const palette = createFloating(host, "qz-context-menu qz-context-submenu qz-context-palette")
  // A press on a button would move the focus to it and so out of the text. The click still fires,
  // because only the press loses its default action.
  palette.addEventListener("mousedown", event => event.preventDefault())
  return palette
}

export function createColorPalette(
  host: FloatingHost,
  texts: EditorTexts["styles"],
  choose: (color: string) => void,
): HTMLElement {
  const {page} = host
  const palette = createPalette(host)
  const groups = [
    [texts.themeColors, THEME_COLORS],
    [texts.standardColors, STANDARD_COLORS],
  ] as const
  for (const [title, colors] of groups)
    palette.append(
      createPart(page, "qz-palette-title", title),
      createPart(page, "qz-palette-grid", ...colors.map(color => createSwatch(page, color, choose))),
    )
  return palette
}

export function createSizePalette(
  host: FloatingHost,
  current: string,
  choose: (size: string) => void,
): HTMLElement {
  const {page} = host
  const palette = createPalette(host)
  const sizes = FONT_SIZES.map(size => {
    const button = page.createElement("button")
    Object.assign(button, {type: "button", textContent: `${size}px`, tabIndex: -1})
    button.className = "qz-size-option"
    // The current size has to be written in pixels to be recognised: "16px" can mark the button of
    // 16, while "1em" marks none.
    button.ariaPressed = String(current === `${size}px`)
    button.addEventListener("click", () => choose(`${size}px`))
    return button
  })
  palette.append(createPart(page, "qz-size-list", ...sizes))
  return palette
}
