/**
 * SVG markup that fills the box around it: the picture's own size goes, and unless the icon keeps its own
 * colours it is drawn in the colour of the text around it.
 */
export function iconMarkup(svg: string, keepColor = false): string {
  const scaled = svg.replace(/<svg\b[^>]*>/g, tag => tag.replace(/\s(?:width|height)=("[^"]*"|'[^']*')/g, ""))
  if (keepColor) return scaled
  const bare = scaled.replace(/\sfill=("([^"]*)"|'([^']*)')/g, (attribute, _quoted, double, single) =>
    (double ?? single) === "none" ? attribute : "",
  )
  return bare.replace(/<svg\b([^>]*)>/, (tag, attributes: string) =>
    /\sfill=/.test(attributes) ? tag : `<svg fill="currentColor"${attributes}>`,
  )
}
