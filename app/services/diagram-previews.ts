import type {FilesClient} from "./clients/files"

const splitPath = (path: string) => {
  const normalized = path.replaceAll("\\", "/")
  const slash = normalized.lastIndexOf("/")
  return {folder: slash < 0 ? "" : normalized.slice(0, slash), name: normalized.slice(slash + 1), slash}
}

export const getNameFromPath = (path: string): string => splitPath(path).name

/** The folder of a path; empty when there is none. */
export function getBaseFromPath(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf("/")))
}

/** Where the preview picture of an embedded diagram file lies. */
export function getDiagramPreviewPath(path: string): string {
  const {folder, name, slash} = splitPath(path)
  if (!name || name === "." || name === "..") throw new Error("Invalid diagram path")
  return `${slash < 0 ? "." : folder}/.folivant/previews/${name}.svg`
}

export async function writeDiagramPreview(
  fs: Pick<FilesClient, "mkdir" | "writeFile">,
  path: string,
  svg: string,
): Promise<void> {
  const preview = getDiagramPreviewPath(path)
  const folder = await fs.mkdir(getBaseFromPath(preview), {recursive: true})
  if (!folder.success) throw new Error(folder.message || "Could not create preview cache")
  const file = await fs.writeFile(preview, svg)
  if (!file.success) throw new Error(file.message || "Could not save drawing preview")
}
