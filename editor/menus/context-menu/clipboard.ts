// The menu's clipboard entries do what the keys do: the same events, the same rules.
import type {EditorWith, FileTarget} from "../../context"
import {reportError} from "../../report-error"

type ClipboardCommand = "copy" | "cut"

export function runClipboardCommand({view}: EditorWith<"view">, command: ClipboardCommand) {
  const page = view.dom.ownerDocument
  // Where an element takes typed text by itself, the browser cuts nothing. What it shows is selected in the text, too.
  if (command === "cut" && (page.activeElement as HTMLElement | null)?.editContext) view.focus()
  page.execCommand(command)
}

/** The clipboard as the browser has it, not yet all of it in its types. */
const clipboard: {read(options: {unsanitized: string[]}): Promise<ClipboardItem[]>} = navigator.clipboard

async function readItems(transfer: DataTransfer) {
  // The browser would otherwise rewrite the HTML, and drop what tells where it comes from.
  const items = await clipboard.read({unsanitized: ["text/html"]})
  for (const item of items)
    for (const type of item.types) {
      const blob = await item.getType(type)
      if (type.startsWith("image/"))
        transfer.items.add(new File([blob], `clipboard-image.${type.slice("image/".length)}`, {type}))
      else if (!transfer.types.includes(type)) transfer.setData(type, await blob.text())
    }
}

async function readClipboard(asPlainText: boolean): Promise<DataTransfer> {
  const transfer = new DataTransfer()
  if (!asPlainText)
    try {
      await readItems(transfer)
    } catch {
      // What can't be read as items may still be text.
    }
  if (!transfer.types.length) transfer.setData("text/plain", await navigator.clipboard.readText())
  return transfer
}

/** Pastes what is on the clipboard, unless the document has become another one meanwhile. */
export async function paste(editor: FileTarget, asPlainText: boolean, isValid: () => boolean) {
  const {view} = editor
  const page = view.dom.ownerDocument
  const target = page.activeElement
  try {
    const clipboardData = await readClipboard(asPlainText)
    if (!isValid() || page.activeElement !== target || !target || editor.isReadOnly()) return
    editor.plainTextPastePending = asPlainText
    const event = new ClipboardEvent("paste", {clipboardData, bubbles: true, cancelable: true})
    if (target.dispatchEvent(event))
      page.execCommand("insertText", false, clipboardData.getData("text/plain"))
  } catch (error) {
    reportError(view.dom, error)
  }
}
