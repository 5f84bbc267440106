import {writeFile} from "node:fs/promises"
import {basename, dirname, extname, join} from "node:path"
import * as dialogs from "../../packages/core/channels/dialogs"
import * as exports from "../../packages/core/channels/export"
import type {FileFilter, Shell, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {createMarkdownZip} from "./markdown-zip"

/** Scroll bars would be printed, and long lines of code cut off. */
const PRINT_STYLE = `<style>
::-webkit-scrollbar { width: 0; height: 0 }
pre, pre code { white-space: pre-wrap !important; overflow-wrap: break-word !important; word-break: break-word !important }
</style>`

const cancelled = {success: false, message: "用户取消保存"} as const

const nameOf = (documentPath: string) => basename(documentPath, extname(documentPath))

/** Picks the text in the language of the dialogs. */
const speaker =
  ({dialogs}: Shell) =>
  (english: string, chinese: string) =>
    dialogs.language === "en" ? english : chinese

/** Writes what the windows have prepared for export. */
export function registerExportIpc({ipc, shell}: {ipc: Ipc; shell: Shell}) {
  const say = speaker(shell)
  /** Proposes the document's name, beside the document. */
  const pickTarget = (
    documentPath: string,
    title: string,
    filter: FileFilter,
    parent?: ShellWindow,
  ): Promise<string | null> => {
    const startPath = join(dirname(documentPath), `${nameOf(documentPath)}.${filter.extensions[0]}`)
    return shell.dialogs.pickSavePath({title, startPath, filters: [filter]}, parent)
  }

  const pickPdfPath = (parent: ShellWindow, documentPath: string) =>
    pickTarget(
      documentPath,
      say("Save as PDF", "保存为 PDF"),
      {name: say("PDF file", "PDF 文件"), extensions: ["pdf"]},
      parent,
    )

  async function printToPath(html: string, path: string) {
    await writeFile(path, await shell.printing.toPdf({html: html + PRINT_STYLE}))
    return {success: true, path} as const
  }

  ipc.serve(exports, {
    selectPdfPath: pickPdfPath,
    exportPdfToPath: (_, html, path) => printToPath(html, path),
    async exportPdf(window, html, documentPath) {
      const path = await pickPdfPath(window, documentPath)
      return path === null ? cancelled : printToPath(html, path)
    },

    async exportHtml(_, html, documentPath) {
      const filter = {name: "HTML", extensions: ["html", "htm"]}
      const filePath = await pickTarget(documentPath, say("Save as HTML", "保存为 HTML"), filter)
      if (filePath === null) return {canceled: true}
      // The mark tells programs that guess the encoding that this is UTF-8.
      await writeFile(filePath, `\uFEFF${html}`)
      return {canceled: false, filePath}
    },

    async exportMarkdownZip(window, markdown, documentPath, attachments) {
      const filter = {name: say("ZIP file", "ZIP 文件"), extensions: ["zip"]}
      const path = await pickTarget(documentPath, say("Export Markdown", "导出 Markdown"), filter, window)
      if (path === null) return cancelled
      await writeFile(path, await createMarkdownZip(`${nameOf(documentPath)}.md`, markdown, attachments))
      return {success: true, path}
    },
  })
}

/** Answers the windows' plain pickers. */
export function registerDialogIpc({ipc, shell}: {ipc: Ipc; shell: Shell}) {
  const say = speaker(shell)
  ipc.serve(dialogs, {
    selectDir: (_, startPath) =>
      shell.dialogs.pickFolder({title: say("Choose a folder", "选择文件夹"), startPath}),
    async selectFile() {
      const files = await shell.dialogs.pickFiles({title: say("Choose a file", "选择文件")})
      return files?.[0] ?? null
    },
    saveFile: (_, path) =>
      shell.dialogs.pickSavePath({
        title: say("Save as", "另存为"),
        startPath: join(dirname(path), nameOf(path)),
        filters: [{name: say("Markdown file", "Markdown文件"), extensions: ["md"]}],
      }),
    matchWindow(_, {language, colorScheme}) {
      Object.assign(shell.dialogs, {language, colorScheme})
    },
  })
}
