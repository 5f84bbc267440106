/*
 * Turns the preview image of a theme into a data address that can be shown without another
 * request. `ThemePreviews` fetches the bytes up to a limit, `themePreviewDataUrl` compares them
 * with the ending of the path, and the promise of the result is kept by address.
 */
import {codedError, failure, pictureType} from "../../packages/core"
import {readBody} from "../network"
import {fetchLogged} from "./market-fetch"

const LARGEST_PREVIEW = 5 * 2 ** 20

const kinds = [
  {ending: /\.png$/i, type: "image/png", name: "PNG"},
  {ending: /\.jpe?g$/i, type: "image/jpeg", name: "JPEG"},
  {ending: /\.webp$/i, type: "image/webp", name: "WebP"},
]

/** The image as a data address, when its bytes are what the ending of its path says. */
export function themePreviewDataUrl(bytes: Uint8Array, path: string): string {
  // Comes first, so an empty file is called empty whatever its ending.
  if (!bytes.length) throw failure("previewEmpty")
  const kind = kinds.find(({ending}) => ending.test(path))
  if (!kind) throw failure("previewFormat")
  // The ending alone proves nothing: text named "a.png" stops here.
  if (pictureType(bytes) !== kind.type) throw new Error(`Invalid ${kind.name} preview`)
  // The bytes ff d8 ff, for instance, give "data:image/jpeg;base64,/9j/".
  return `data:${kind.type};base64,${Buffer.from(bytes).toString("base64")}`
}

/** Fetches the preview images of themes, each once. */
export class ThemePreviews {
  /**
   * Holds promises rather than results, so requests made during a transfer share it.
   */
  private readonly previews = new Map<string, Promise<string>>()

  fetch(address: string, pluginId: string): Promise<string> {
    const known = this.previews.get(address)
    if (known) return known
    const preview = this.read(address, pluginId)
    this.previews.set(address, preview)
    // A failure is forgotten, so that the next call tries again. The caller still sees it, as the
    // promise returned is the original one.
    preview.catch(() => this.previews.delete(address))
    return preview
  }

  private async read(address: string, pluginId: string) {
    const response = await fetchLogged(address, {pluginId, stage: "catalog-theme-preview", timeout: 30_000})
    const exceeded = () => codedError("PACKAGE_TOO_LARGE", "Theme preview exceeds size limit")
    return themePreviewDataUrl(
      await readBody(response, {limit: LARGEST_PREVIEW, exceeded}),
      new URL(address).pathname,
    )
  }
}
