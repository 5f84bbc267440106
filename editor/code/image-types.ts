/*
 * Looks up the extension of a path's base name in a fixed table, so that the spellings of one
 * format share one MIME type.
 */
import {baseName} from "./icons"

export interface ImageType {
  extensions: readonly string[]
  mimeType: string
}

const imageTypes: readonly ImageType[] = [
  {extensions: ["png"], mimeType: "image/png"},
  {extensions: ["jpg", "jpeg", "jfif", "pjpeg", "pjp"], mimeType: "image/jpeg"},
  {extensions: ["gif"], mimeType: "image/gif"},
  {extensions: ["webp"], mimeType: "image/webp"},
  {extensions: ["bmp", "dib"], mimeType: "image/bmp"},
  {extensions: ["svg"], mimeType: "image/svg+xml"},
  {extensions: ["ico"], mimeType: "image/x-icon"},
  {extensions: ["avif"], mimeType: "image/avif"},
  {extensions: ["apng"], mimeType: "image/apng"},
]

/** The kind of picture that a file is, by its name. */
export function imageTypeForPath(path: string): ImageType | undefined {
  // Takes what follows the last dot, in lower case: the name "a.b.JPG" gives "jpg" and finds
  // "image/jpeg". A name without a dot, or ending in one, finds no entry.
  const extension = /\.([^.]+)$/.exec(baseName(path))?.[1]?.toLowerCase()
  return imageTypes.find(({extensions}) => extension !== undefined && extensions.includes(extension))
}
