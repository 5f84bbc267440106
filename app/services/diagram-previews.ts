import {baseName, errorFrom, toForwardSlashes} from "../../packages/core"
import type {FilesClient} from "./clients/files"
import {appEvents} from "./events"

export const getNameFromPath = (path: string): string => baseName(path)

/** The folder of a path; empty when there is none. */
export function getBaseFromPath(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf("/")))
}

/** Where the preview picture of an embedded diagram file lies. */
export function getDiagramPreviewPath(path: string): string {
  const name = baseName(path)
  if (!name || name === "." || name === "..") throw new Error("Invalid diagram path")
  const folder = toForwardSlashes(path).slice(0, -name.length) || "./"
  return `${folder}.folivant/previews/${name}.svg`
}

export async function writeDiagramPreview(
  fs: Pick<FilesClient, "mkdir" | "writeFile">,
  path: string,
  svg: string,
): Promise<void> {
  const preview = getDiagramPreviewPath(path)
  const folder = await fs.mkdir(getBaseFromPath(preview), {recursive: true})
  if (!folder.success) throw errorFrom(folder)
  const file = await fs.writeFile(preview, svg)
  if (!file.success) throw errorFrom(file)
  appEvents.emitSync("diagram-preview/written", {path})
}
