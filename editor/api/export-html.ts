import type {EditorContext} from "../context"
import {isCommandEnabled} from "../markdown"
import {isDarkDocumentTheme} from "../markdown/document-theme"
import {diagramLanguage} from "../visual/diagrams/languages"
import {renderDiagram} from "../visual/diagrams/render"

/** Wide enough for drawings that take their size from the room they find. */
const hiddenPage = "position:fixed;left:-10000px;top:0;width:900px;pointer-events:none;"

const languageOf = (code: Element) => /(?:^|\s)language-([\w-]+)/.exec(code.className)?.[1] ?? ""

/** A page that nobody sees, in the document's theme: drawings take their colours and sizes from it. */
function createPage({options, parser, theme}: EditorContext, text: string) {
  const page = options.element.ownerDocument.createElement("div")
  const isDark = isDarkDocumentTheme(theme, options.element)
  page.className = `qz-cmeditor ${isDark ? "qz-dark" : "qz-light"}`
  page.dataset.documentTheme = theme
  page.dataset.documentStyleApi = "1"
  page.style.cssText = hiddenPage
  page.innerHTML = parser.html(text)
  return page
}

/** The document as HTML, with its diagrams and formulas drawn. Throws when the signal is aborted before it is ready. */
export async function exportHtml(editor: EditorContext, signal: AbortSignal): Promise<string> {
  const page = createPage(editor, editor.view.state.doc.toString())
  page.ownerDocument.body.append(page)
  try {
    for (const code of page.querySelectorAll("pre > code[class*=language-]")) {
      const language = languageOf(code)
      const kind = diagramLanguage(language.toLowerCase())
      if (!kind || !isCommandEnabled(editor.syntaxOptions, `drawing-${kind}`)) continue
      const drawing = page.ownerDocument.createElement("div")
      drawing.className = "qz-export-diagram"
      page.append(drawing)
      const release = await renderDiagram(drawing, language, code.textContent, {
        plantumlServer: editor.getPlantumlServer(),
        locale: editor.preferences.locale,
        signal,
      })
      signal.throwIfAborted()
      code.parentElement!.replaceWith(drawing.cloneNode(true))
      release()
      drawing.remove()
    }
    return page.innerHTML
  } finally {
    page.remove()
  }
}
