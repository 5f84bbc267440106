/*
 * Gives picture files a badge with the label of their format, as a string of SVG markup. The table
 * becomes a map from extension to finished markup when the module loads, so a lookup draws
 * nothing. An extension that the table lacks gives undefined.
 */
import {extensionOf} from "../../packages/core"

/** Label, colour and extensions of each badge. */
const badges: [label: string, color: string, extensions: string][] = [
  ["PNG", "#00ad45", "png"],
  ["JPG", "#2962ff", "jpg jpeg jfif pjpeg pjp"],
  ["GIF", "#ad4dff", "gif"],
  ["SVG", "#ff5c00", "svg"],
  ["WebP", "#009cbd", "webp"],
  ["BMP", "#8b6d50", "bmp dib"],
  ["ICO", "#d49a00", "ico"],
  ["AVIF", "#e65387", "avif"],
  ["APNG", "#24aa78", "apng"],
  ["TIFF", "#64748b", "tif tiff"],
  ["HEIC", "#009f93", "heic heif"],
  ["PSD", "#174aff", "psd psb"],
]

/**
 * Both values go into the markup as they are, so they must not contain characters that need
 * escaping there.
 */
const drawBadge = (label: string, color: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32" fill="none">` +
  `<g stroke="${color}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">` +
  `<circle cx="12" cy="6" r="2.5"/><path d="M3 19l7-7 4 4 6-8 9 11"/></g>` +
  `<text x="16" y="30" fill="${color}" font-family="Arial, sans-serif" font-size="8" font-weight="bold" text-anchor="middle">${label}</text></svg>`

const iconsByExtension = new Map(
  badges.flatMap(([label, color, extensions]) => {
    const icon = drawBadge(label, color)
    // "bmp dib" gives two keys with the same icon; an extension listed twice would get the later
    // badge.
    return extensions.split(" ").map(extension => [extension, icon] as const)
  }),
)

/** The badge of a picture file, as SVG markup. */
export const imageIconForPath = (path: string): string | undefined => iconsByExtension.get(extensionOf(path))
