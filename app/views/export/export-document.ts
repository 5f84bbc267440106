/*
 * Runs one export at a time, from the look at the active document to the notice about the saved
 * file. `exportDocument` takes path and editor once and hands both to the exporter of the kind,
 * which gets the content, lets `exportApi` write it and calls `tellSaved`. What an exporter throws
 * is shown to the user in one place. `runningExport` and `isMakingPdf` tell the rest of the
 * application how far it is, and are cleared at the end, also after a failure.
 */
import {ref} from "vue"
import {samePath} from "../../../packages/core"
import {showMessage, showNotice} from "../../elements/feedback"
import {failureText, t} from "../../i18n"
import {exportApi, shellApi, telemetryApi} from "../../services"
import {useFileTreeStore} from "../../stores"
import {editorRepo} from "../markdown/repository"

export type ExportKind = "pdf" | "html" | "md"

/** The export that runs. There is one at a time. */
export const runningExport = ref<ExportKind>()
/** Its target is chosen. */
export const isMakingPdf = ref(false)

/** Exports that are counted, if the user lets the application count. */
const events: Partial<Record<ExportKind, string>> = {pdf: "export_pdf", html: "export_html"}

function tellSaved(kind: string, path: string) {
  const open = async () => {
    // A failure may come as an answered text or as a rejection; both end in one value, and an
    // empty one means that there is nothing to tell.
    const failure = await shellApi.openPath(path).catch(failureText)
    if (failure)
      showNotice("error", {title: t("ui.export_not_opened", {kind}), content: failure, duration: 5000})
  }
  showNotice("success", {
    title: t("ui.export_saved", {kind}),
    content: t("ui.export_saved_hint"),
    duration: 6000,
    action: {label: t("ui.export_open"), run: open},
  })
}

/** The Markdown document in front, as it is now. */
function exportedDocument() {
  const path = useFileTreeStore().activeFile?.path
  const editor = editorRepo.getCurEditor()
  // The editor may hold another document than the active file. Without this comparison its text
  // would be exported under the wrong path.
  return path && editor && samePath(path, editorRepo.getCurEditorPath() ?? "") ? {path, editor} : undefined
}

type Exported = NonNullable<ReturnType<typeof exportedDocument>>

/** Loaded when something is exported. */
async function standaloneHtml({path, editor}: Exported) {
  const {buildStandaloneHtml} = await import("./standalone-html")
  return buildStandaloneHtml(await editor.getHtml(), path)
}

const exporters: Record<ExportKind, (document: Exported) => Promise<void>> = {
  async pdf(document) {
    const target = await exportApi.selectPdfPath(document.path)
    // The target is asked for before the page is built, so a dismissed dialog costs no work and
    // `isMakingPdf` stays false.
    if (target === null) return
    isMakingPdf.value = true
    const result = await exportApi.exportPdfToPath(await standaloneHtml(document), target)
    if (result.success) tellSaved("PDF", result.path)
  },
  async html(document) {
    const result = await exportApi.exportHtml(await standaloneHtml(document), document.path)
    if (!result.canceled) tellSaved("HTML", result.filePath)
  },
  async md({path, editor}) {
    if (editorRepo.isCurLossy()) throw new Error(t("ui.export_lossy"))
    const {collectMarkdownAssets} = await import("./markdown-assets")
    const {markdown, assets} = await collectMarkdownAssets(await editor.getContent(), path)
    const result = await exportApi.exportMarkdownZip(markdown, path, assets)
    if (result.success) tellSaved("ZIP", result.path)
  },
}

/** Writes the active document as a page, a print or a package, where the user wants it. */
export async function exportDocument(kind: ExportKind) {
  if (runningExport.value) return showMessage("info", t("ui.export_running"))
  if (events[kind]) telemetryApi.track(events[kind]).catch(() => {})
  const document = exportedDocument()
  if (!document) return
  // Set before the first `await`: a second call can't pass the check above while this one waits.
  runningExport.value = kind
  try {
    const isEmpty = !(await document.editor.getContent()).trim()
    if (!isEmpty) await exporters[kind](document)
  } catch (error) {
    console.error(`The export as ${kind} has failed`, error)
    showMessage("error", failureText(error))
  } finally {
    runningExport.value = undefined
    isMakingPdf.value = false
  }
}
