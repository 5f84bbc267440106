/*
 * Holds the wording of the save dialogs for each language; the English set also serves as the
 * type, so a translation lacking a key doesn't compile.
 */
import type {Language} from "../../shell"

const english = {
  savePdf: "Save as PDF",
  pdfFile: "PDF file",
  saveHtml: "Save as HTML",
  exportMarkdown: "Export Markdown",
  zipFile: "ZIP file",
}

export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    savePdf: "保存为 PDF",
    pdfFile: "PDF 文件",
    saveHtml: "保存为 HTML",
    exportMarkdown: "导出 Markdown",
    zipFile: "ZIP 文件",
  },
}
