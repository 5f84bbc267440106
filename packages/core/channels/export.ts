/** Writing what a window has prepared for export. Failures reject; only cancelling is an answer. */
import {request} from "../channel"

export type ExportResult = {success: true; path: string} | {success: false; message: string}
export type HtmlExportResult = {canceled: true} | {canceled: false; filePath: string}

/** A file that goes into a Markdown ZIP. */
export interface ExportAttachment {
  /** Absolute path of the file. */
  sourcePath: string
  /** Its name in the archive, with "/" between folders, such as "assets/map.png". */
  entryPath: string
}

export const selectPdfPath = request<[documentPath: string], string | null>("export/selectPdfPath")
export const exportPdfToPath = request<[html: string, targetPath: string], ExportResult>(
  "export/exportPdfToPath",
)
export const exportPdf = request<[html: string, documentPath: string], ExportResult>("export/exportPdf")
export const exportHtml = request<[html: string, documentPath: string], HtmlExportResult>("export/exportHtml")
export const exportMarkdownZip = request<
  [markdown: string, documentPath: string, attachments: ExportAttachment[]],
  ExportResult
>("export/exportMarkdownZip")
/** Those of some files that lie outside a folder, also where a link in it leads to them. */
export const filesOutside = request<[folder: string, paths: string[]], string[]>("export/filesOutside")
