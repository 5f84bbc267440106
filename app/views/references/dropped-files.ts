import {markdownLink} from "../../../editor/markdown/inline-link"
import {isImageFileName, pathKey, relativePath} from "../../../packages/core"
import {filePathApi, readInternalFileDrag} from "../../services"

const pathOf = (file: File) => {
  try {
    return filePathApi.getPathForFile(file)
  } catch {
    return "" // a file that is nowhere on disk
  }
}

/** Links to dropped files where they lie; pictures show. Nothing when none of them has a place. */
export function droppedFileLinks(
  files: readonly File[],
  transfer: DataTransfer,
  note: string,
): string | undefined {
  const dragged = readInternalFileDrag(transfer)
  const entries = [
    ...(dragged ? [dragged] : []),
    ...files.map(file => ({path: pathOf(file), name: file.name})),
  ]
  const byKey = new Map<string, string>()
  for (const {path, name} of entries) {
    const key = pathKey(path)
    if (!path.trim() || /[\0\r\n]/.test(path) || byKey.has(key)) continue
    byKey.set(key, (isImageFileName(name) ? "!" : "") + markdownLink(name, relativePath(note, path)))
  }
  return [...byKey.values()].join(" ") || undefined
}
