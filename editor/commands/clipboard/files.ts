// Files that are pasted or dropped. The application keeps them and says how the text refers to them.
import type {FileTarget} from "../../context"
import {linkDestination, linkLabel} from "../../markdown/destination"
import type {EditorOptions} from "../../options"
import {requirePersistentImageSource} from "./images"
import {captureTextInsertion, type OpenPlace} from "./insertion-place"

const isImage = ({type}: File) => type.startsWith("image/")

/** Stores pictures one after the other and answers the Markdown that shows them. */
export async function storeImages({onInsertImage}: EditorOptions, files: readonly File[]): Promise<string[]> {
  const images: string[] = []
  for (const file of onInsertImage ? files.filter(isImage) : []) {
    const {src, alt} = await onInsertImage!(file)
    const address = linkDestination(requirePersistentImageSource(src))
    images.push(`![${linkLabel(alt || file.name)}](${address})`)
  }
  return images
}

/**
 * Markdown for dropped files: they are linked to where they lie. Pictures that lie nowhere, such as those of a web page,
 * are stored.
 */
export async function readDropped(options: EditorOptions, transfer: DataTransfer): Promise<string> {
  const files = [...transfer.files]
  const links = await options.onInsertFileLinks?.(files, transfer)
  return links || (await storeImages(options, files)).join("\n\n")
}

/** Pasted pictures are stored, other files linked. */
async function pasted(options: EditorOptions, files: readonly File[], transfer: DataTransfer) {
  const others = options.onInsertImage ? files.filter(file => !isImage(file)) : [...files]
  // Asked for at once: the clipboard's data is gone when the event is over.
  const links = others.length ? options.onInsertFileLinks?.(others, transfer) : undefined
  const [images, text] = await Promise.all([storeImages(options, files), links])
  return [...images, ...(text ? [text] : [])].join("\n\n")
}

function insertFiles(editor: FileTarget, read: Promise<string>, position?: number | OpenPlace) {
  const place = captureTextInsertion(
    editor,
    typeof position === "number" ? {from: position, to: position} : position,
  )
  void editor.runHostTask(async () => {
    try {
      const markdown = await read
      if (markdown) await place.insert(markdown)
    } finally {
      place.release()
    }
  })
}

/** Pastes the clipboard's files. Answers whether there are any that the application takes. */
export function pasteFiles(editor: FileTarget, data: DataTransfer, place?: OpenPlace): boolean {
  const files = [...data.files]
  const {onInsertImage, onInsertFileLinks} = editor.options
  if (!(onInsertFileLinks ? files.length : onInsertImage && files.some(isImage))) return false
  insertFiles(editor, pasted(editor.options, files, data), place)
  return true
}

/** Inserts dropped files at a place. */
export const dropFiles = (editor: FileTarget, transfer: DataTransfer, place: number | OpenPlace) =>
  insertFiles(editor, readDropped(editor.options, transfer), place)
