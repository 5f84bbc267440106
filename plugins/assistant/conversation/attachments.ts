import type {Texts} from "../texts"
import {MOST_ATTACHMENTS, providerLimits} from "./history"
import type {Attachment} from "./messages"

export const attachmentTypes = ["image/png", "image/jpeg", "image/webp", "image/gif", "application/pdf"]
/** Bytes whose text form the host still takes. */
const LARGEST = 9_000_000

/** Reads a picture or PDF file that the user has chosen. */
export async function readAttachment(file: File, texts: Texts): Promise<Attachment> {
  if (!attachmentTypes.includes(file.type)) throw new Error(texts.wrongKind)
  // The services would refuse it, and every later question with it.
  if (!file.size) throw new Error(texts.emptyFile)
  if (file.size > LARGEST) throw new Error(texts.tooLarge)
  const dataUrl = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
  return {name: file.name.slice(-255), mimeType: file.type, dataUrl}
}

/** The attachments of a question, which must fit into a request by themselves. */
export function checkAttachments(attachments: Attachment[], texts: Texts): Attachment[] {
  const characters = attachments.reduce((sum, {dataUrl}) => sum + dataUrl.length, 0)
  if (attachments.length > MOST_ATTACHMENTS) throw new Error(texts.tooMany(MOST_ATTACHMENTS))
  if (characters > providerLimits.attached) throw new Error(texts.tooLargeTogether)
  return attachments
}
