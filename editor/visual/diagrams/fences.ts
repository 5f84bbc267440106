import type {DrawingStyle} from "../../context"
import type {SyntaxOptions} from "../../markdown"
import {Drawing} from "./drawing"
import {isLanguageDrawn} from "./languages"

/** The fences of rendered text that show as drawings in the editor. */
export const fencedDiagrams = (text: ParentNode, options: SyntaxOptions) =>
  [...text.querySelectorAll("pre > code[class*=language-]")]
    .map(({parentElement, className, textContent}) => ({
      element: parentElement!,
      language: /(?:^|\s)language-([\w-]+)/.exec(className)?.[1]?.toLowerCase() ?? "",
      code: textContent,
    }))
    .filter(({language}) => isLanguageDrawn(options, language))

/** Draws the fences of rendered text that stands in the page, as the editor draws those of its own text. */
export function drawFencedDiagrams(
  editor: DrawingStyle,
  text: Element,
  onRendered: () => void,
  signal: AbortSignal,
) {
  for (const {element, language, code} of fencedDiagrams(text, editor.syntaxOptions)) {
    const place = document.createElement("div")
    place.className = "qz-embed-drawing"
    const body = document.createElement("div")
    body.className = "qz-rendered-body"
    place.append(body)
    element.replaceWith(place)
    const drawing = new Drawing(editor, body, change => {
      change()
      onRendered()
    })
    drawing.show(language, code)
    signal.addEventListener("abort", () => drawing.destroy())
  }
}
