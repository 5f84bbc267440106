import type {EditorContext, EditorWith} from "../context"
import {isDarkDocumentTheme} from "../markdown/document-theme"
import {appendPiece} from "../markdown/html-pieces"
import {nextTask} from "../pace"
import {fencedDiagrams} from "../visual/diagrams/fences"
import {renderDiagram} from "../visual/diagrams/render"
import {linkHeadings} from "./export-headings"

/** Wide enough for drawings that take their size from the room they find. */
const hiddenPlace = "position:fixed;left:-10000px;top:0;width:900px;pointer-events:none;"

/** A place that nobody sees, in the document's theme: drawings take their colours and sizes from it. */
function createDrawingPlace({options, theme}: EditorWith<"options" | "theme">) {
  const place = document.createElement("div")
  const isDark = isDarkDocumentTheme(theme, options.element)
  place.className = `qz-cmeditor ${isDark ? "qz-dark" : "qz-light"}`
  place.dataset.documentTheme = theme
  place.dataset.documentStyleApi = "1"
  place.style.cssText = hiddenPlace
  return place
}

/** The document as HTML, with its diagrams and formulas drawn. Throws when the signal is aborted before it is ready. */
export async function exportHtml(editor: EditorContext, signal: AbortSignal): Promise<string> {
  // What stands in a template loads nothing.
  const page = document.createElement("template")
  const text = editor.view.state.doc.toString()
  for (const piece of editor.parser.htmlPieces(text)) {
    const part = document.createElement("template")
    part.innerHTML = piece
    appendPiece(page.content, part.content)
    await nextTask()
    signal.throwIfAborted()
  }
  linkHeadings(page.content, text)
  const place = createDrawingPlace(editor)
  document.body.append(place)
  try {
    for (const {element, language, code} of fencedDiagrams(page.content, editor.syntaxOptions)) {
      const drawing = document.createElement("div")
      drawing.className = "qz-export-diagram"
      place.append(drawing)
      const release = await renderDiagram(drawing, language, code, {
        plantumlServer: editor.getPlantumlServer(),
        locale: editor.preferences.locale,
        signal,
        isStill: true,
      })
      signal.throwIfAborted()
      element.replaceWith(drawing.cloneNode(true))
      release()
      drawing.remove()
    }
    return page.innerHTML
  } finally {
    place.remove()
  }
}
