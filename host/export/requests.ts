import {basename, dirname, extname, join} from "node:path"
import * as exports from "../../packages/core/channels/export"
import type {FileFilter, Shell, ShellWindow} from "../../shell"
import {isInsideFolder} from "../inside-folder"
import type {Ipc} from "../ipc"
import {putFile} from "../replace-file"
import {createMarkdownZip} from "./markdown-zip"
import {texts} from "./texts"

/** Scroll bars would be printed, and long lines of code cut off. */
const PRINT_STYLE = `<style>
::-webkit-scrollbar { width: 0; height: 0 }
pre, pre code { white-space: pre-wrap !important; overflow-wrap: break-word !important; word-break: break-word !important }
</style>`

/** The smallest letters that are still read easily, in pixels. */
const smallestLetters = 9

/**
 * On paper nothing can be scrolled: formulas and tables that are too wide get smaller letters. Where these would be too
 * small, a table's words stay divided.
 */
export const fitToPage = `for (const formula of document.querySelectorAll(".katex-display")) {
  const {clientWidth, scrollWidth} = formula
  if (scrollWidth > clientWidth) formula.style.fontSize = clientWidth / scrollWidth + "em"
}
for (const table of document.querySelectorAll("table.divided")) {
  table.classList.remove("divided")
  const {clientWidth, scrollWidth} = table
  const scale = Math.min(1, (clientWidth - 1) / scrollWidth)
  if (scale * parseFloat(getComputedStyle(table).fontSize) < ${smallestLetters}) table.classList.add("divided")
  else table.style.zoom = scale
}`

/** Callers know a cancelled export by this message, whatever the language. */
const cancelled = {success: false, message: "用户取消保存"} as const

const nameOf = (documentPath: string) => basename(documentPath, extname(documentPath))

interface ExportIpcOptions extends Pick<Shell, "dialogs" | "printing"> {
  ipc: Ipc
}

/** Writes what the windows have prepared for export. */
export function registerExportIpc({ipc, dialogs, printing}: ExportIpcOptions) {
  const textsFor = (window: ShellWindow) => texts[dialogs.looks.of(window).language]

  /** Proposes the document's name, beside the document. */
  function pickTarget(window: ShellWindow, documentPath: string, filter: FileFilter, title: string) {
    const startPath = join(dirname(documentPath), `${nameOf(documentPath)}.${filter.extensions[0]}`)
    return dialogs.pickSavePath({title, startPath, filters: [filter]}, window)
  }

  function pickPdfPath(window: ShellWindow, documentPath: string) {
    const {savePdf, pdfFile} = textsFor(window)
    return pickTarget(window, documentPath, {name: pdfFile, extensions: ["pdf"]}, savePdf)
  }

  async function printToPath(html: string, path: string) {
    await putFile(path, await printing.toPdf({html: html + PRINT_STYLE, prepare: fitToPage}))
    return {success: true, path} as const
  }

  ipc.serve(exports, {
    selectPdfPath: pickPdfPath,
    exportPdfToPath: (_, html, path) => printToPath(html, path),
    async exportPdf(window, html, documentPath) {
      const path = await pickPdfPath(window, documentPath)
      return path === null ? cancelled : printToPath(html, path)
    },

    async exportHtml(window, html, documentPath) {
      const filter = {name: "HTML", extensions: ["html", "htm"]}
      const filePath = await pickTarget(window, documentPath, filter, textsFor(window).saveHtml)
      if (filePath === null) return {canceled: true}
      // The mark tells programs that guess the encoding that this is UTF-8.
      await putFile(filePath, `\uFEFF${html}`)
      return {canceled: false, filePath}
    },

    async exportMarkdownZip(window, markdown, documentPath, attachments) {
      const {exportMarkdown, zipFile} = textsFor(window)
      const filter = {name: zipFile, extensions: ["zip"]}
      const path = await pickTarget(window, documentPath, filter, exportMarkdown)
      if (path === null) return cancelled
      await putFile(path, await createMarkdownZip(`${nameOf(documentPath)}.md`, markdown, attachments))
      return {success: true, path}
    },

    async filesOutside(_, folder, paths) {
      const areInside = await Promise.all(paths.map(path => isInsideFolder(folder, path)))
      return paths.filter((_, index) => !areInside[index])
    },
  })
}
