import {baseName} from "./paths"

/** What the name of a file tells about it. Lists that look alike belong to different questions. */

const endsIn = (...extensions: string[]) => {
  const pattern = new RegExp(`\\.(?:${extensions.join("|")})$`, "i")
  return (path: string) => pattern.test(path)
}

/** The Markdown editor opens these; links, search and the graph read them. */
export const isMarkdownFile = endsIn("md", "markdown", "mdown", "mkd")

/** Notes that the application itself makes: a new one opens at once, and a missing one when it is asked for. */
export const isMarkdownNote = endsIn("md", "markdown")

/** Markdown whose characters and words the status bar counts. */
export const isCountedMarkdown = endsIn("md", "markdown", "mdown")

/** A link to a dropped file of these shows the picture. */
export const isImageFileName = endsIn(..."apng avif bmp gif ico jpeg jpg png svg webp".split(" "))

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

/** What follows the last "." of a file's name, in lower case; empty without one. */
export const extensionOf = (path: string) => {
  const name = baseName(path)
  return name.includes(".") ? name.slice(name.lastIndexOf(".") + 1).toLowerCase() : ""
}

/** The kind of picture that a file is, by its name. */
export const imageTypeForPath = (path: string): ImageType | undefined =>
  imageTypes.find(({extensions}) => extensions.includes(extensionOf(path)))

/** Whether a path ends in one of some endings, such as ".md", in capitals or not. */
export function hasEnding(path: string, endings: readonly string[]): boolean {
  const lowerCased = path.toLowerCase()
  return endings.some(ending => lowerCased.endsWith(ending.toLowerCase()))
}
