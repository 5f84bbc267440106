import type {Texts} from "../texts"
import type {Attachment} from "./messages"

export const attachmentTypes = ["image/png", "image/jpeg", "image/webp", "image/gif", "application/pdf"]
/** Bytes whose text form the host still takes. */
const LARGEST = 9_000_000

/** Reads a picture or PDF file that the user has chosen. */
export async function readAttachment(file: File, texts: Texts): Promise<Attachment> {
  if (!attachmentTypes.includes(file.type)) throw new Error(texts.wrongKind)
  if (file.size > LARGEST) throw new Error(texts.tooLarge)
  const dataUrl = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
  return {name: file.name.slice(-255), mimeType: file.type, dataUrl}
}
