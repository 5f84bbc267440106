/*
 * Chooses a file's icon from its path and returns it as SVG markup. The page-shaped icons are put
 * together once, when the module loads, from a common outline and a mark, and the same strings are
 * then handed out for every file.
 */
import {codeFileIcon} from "../../editor/code"
import {extensionOf, isMarkdownFile} from "../../packages/core"
import {imageIconForPath} from "../services"

/**
 * One colour serves both the outline and, at 14% opacity, the fill. The mark comes last in the
 * markup, so it is painted over the page.
 */
const page = (mark: string, color: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><path d="M6 2.5h8.5L20 8v12a1.5 1.5 0 0 1-1.5 1.5h-12.5A1.5 1.5 0 0 1 4.5 20V4A1.5 1.5 0 0 1 6 2.5z" fill="${color}" fill-opacity=".14" stroke="${color}" stroke-width="1.6"/><path d="M14.5 2.5V8H20" fill="none" stroke="${color}" stroke-width="1.6" stroke-linejoin="round"/>${mark}</svg>`

/**
 * Gives only a fragment in the coordinates of the 24-unit box. It needs the svg element that the
 * page function puts around it.
 */
const stroke = (path: string, color: string) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="1.7" stroke-linecap="round" stroke-linejoin="round"/>`

const markdownIcon = page(
  stroke("M8 17.5v-5l2.5 2.6 2.5-2.6v5M16 12.5v4.5m-1.5-1.4 1.5 1.5 1.5-1.5", "#6a5ad0"),
  "#6a5ad0",
)
const pdfIcon = page(
  stroke("M8 17c3-2 4.5-4.5 4-7.5-1.5 3 1 6 4.5 6-3-.5-6 .2-8.5 1.5z", "#cf4436"),
  "#cf4436",
)
const drawingIcon = page(stroke("M8.5 17.5 15 11m-6.5 0 2.5 2.5m2 2 2 2", "#4f7bd6"), "#4f7bd6")
/**
 * With an empty mark only the blank page remains.
 */
const genericIcon = page("", "#8a8f98")

/**
 * Not among the results of the function below, which knows files only, so whoever draws a folder
 * takes it from here.
 */
export const folderIcon =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><path d="M3 6.5A1.5 1.5 0 0 1 4.5 5h4.6c.4 0 .8.2 1.1.4L12 7.2h7.5A1.5 1.5 0 0 1 21 8.7v9.3a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18z" fill="#8d9bb5" fill-opacity=".28" stroke="#8d9bb5" stroke-width="1.6" stroke-linejoin="round"/></svg>'

/**
 * The keys are compared with what extensionOf returns, as it is.
 */
const iconsByExtension: Record<string, string> = {
  excalidraw: drawingIcon,
  pdf: pdfIcon,
}

/** The icon of a file, in its own colours. */
export function fileIconForPath(path: string): string {
  if (isMarkdownFile(path)) return markdownIcon
  // The order decides: an image icon wins over this table, and the table over the code icons. For
  // "a.pdf" without an image icon the table answers, and codeFileIcon isn't asked. Only null or
  // undefined leads on to the next source.
  return imageIconForPath(path) ?? iconsByExtension[extensionOf(path)] ?? codeFileIcon(path) ?? genericIcon
}
