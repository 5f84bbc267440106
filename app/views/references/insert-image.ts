import {errorFrom, failure, hasCode, relativeHref} from "../../../packages/core"
import {fsApi} from "../../services"
import {assetFolderFor, useMarkdownImageStore} from "../../stores"

/** An image element also reads drawings, which bitmaps can't be made of. */
async function convertImageToPng(image: Blob): Promise<Blob> {
  if (image.type === "image/png") return image
  const address = URL.createObjectURL(image)
  try {
    const element = new Image()
    element.src = address
    await element.decode()
    const canvas = new OffscreenCanvas(element.naturalWidth, element.naturalHeight)
    canvas.getContext("2d")!.drawImage(element, 0, 0)
    return await canvas.convertToBlob({type: "image/png"})
  } catch (cause) {
    throw Object.assign(failure("imageNotConverted"), {cause})
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** Makes an empty file that nobody else takes, named by the time. */
async function reserveFile(folder: string): Promise<{path: string; number: number}> {
  for (let number = Date.now(); ; number++) {
    const path = `${folder}/${number}.png`
    const result = await fsApi.create(path)
    if (result.success) return {path, number}
    if (!hasCode(result, "EEXIST")) throw errorFrom(result)
  }
}

/** Stores a pasted or dropped picture for a note, and answers what the note says to show it. */
export async function saveInsertedImage(image: File, note: string): Promise<{src: string; alt: string}> {
  if (!note) throw failure("noMarkdownFile")
  const folder = assetFolderFor(note, useMarkdownImageStore())
  if (!folder) throw failure("noImageFolder")
  const bytes = new Uint8Array(await (await convertImageToPng(image)).arrayBuffer())
  if (!(await fsApi.exists(folder))) await fsApi.mkdir(folder)
  const {path, number} = await reserveFile(folder)
  const result = await fsApi.writeBinaryFile(path, bytes)
  if (!result.success) {
    await fsApi.remove(path)
    throw errorFrom(result)
  }
  return {src: relativeHref(note, path), alt: String(number)}
}
