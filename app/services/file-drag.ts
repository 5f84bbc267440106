/** The data type of a file dragged from the window's own file tree. */
const INTERNAL_FILE_DRAG = "application/x-folivant-file"

interface DraggedFile {
  path: string
  name: string
}

export function readInternalFileDrag(data: Pick<DataTransfer, "getData"> | null): DraggedFile | null {
  try {
    const {path, name} = JSON.parse(data?.getData(INTERNAL_FILE_DRAG) || "null") ?? {}
    return typeof path === "string" && typeof name === "string" ? {path, name} : null
  } catch {
    return null
  }
}
