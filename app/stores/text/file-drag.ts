/** The data type of a file dragged from the window's own file tree. */
export const INTERNAL_FILE_DRAG = "application/x-folivant-file"

export interface DraggedFile {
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
