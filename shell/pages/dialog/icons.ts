/*
 * Holds the dialog's line drawings as lit templates, looked up by key. Each drawing supplies only
 * its shapes, and one shared frame adds the 24 by 24 grid and the stroke settings. The message box
 * picks its picture with its kind as the key, so a kind other than "none" needs an entry here.
 */
import {type SVGTemplateResult, svg} from "lit"

/**
 * Shapes must come from the svg tag, not html: they have no svg root of their own, and html would
 * create them as unknown HTML elements that draw nothing. Strokes follow the text color around the
 * icon, and no width or height is set, so the size has to come from outside.
 */
const icon = (paths: SVGTemplateResult) =>
  svg`<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${paths}</svg>`

/**
 * Round line ends turn a tiny stroke into a dot: "M7 14h.01" is 0.01 long but paints a spot about
 * 1.75 wide.
 */
export const icons = {
  folder: icon(
    svg`<path d="M3.5 7.5a2 2 0 0 1 2-2h3.6l2.4 2.5h7a2 2 0 0 1 2 2v7.5a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2z" fill="currentColor" fill-opacity=".18"/>`,
  ),
  file: icon(
    svg`<path d="M6.5 3.5h7l4 4v12a1 1 0 0 1-1 1h-10a1 1 0 0 1-1-1v-15a1 1 0 0 1 1-1z"/><path d="M13.5 3.5v4h4"/>`,
  ),
  home: icon(svg`<path d="m4 11 8-7 8 7v8a1 1 0 0 1-1 1h-4.5v-6h-5v6H5a1 1 0 0 1-1-1z"/>`),
  desktop: icon(svg`<rect x="3.5" y="4.5" width="17" height="12" rx="1.5"/><path d="M9 20h6M12 16.5V20"/>`),
  documents: icon(
    svg`<path d="M6.5 3.5h7l4 4v12a1 1 0 0 1-1 1h-10a1 1 0 0 1-1-1v-15a1 1 0 0 1 1-1z"/><path d="M9 12h6M9 15.5h6"/>`,
  ),
  downloads: icon(svg`<path d="M12 4v11M7.5 10.5 12 15l4.5-4.5M4.5 19.5h15"/>`),
  pictures: icon(
    svg`<rect x="3.5" y="4.5" width="17" height="15" rx="1.5"/><circle cx="8.5" cy="9.5" r="1.5"/><path d="m4 17 5-4.5 3.5 3 3-2.5 4.5 4"/>`,
  ),
  computer: icon(svg`<rect x="3.5" y="6.5" width="17" height="11" rx="1.5"/><path d="M7 14h.01M10 14h6.5"/>`),
  drive: icon(svg`<rect x="3.5" y="6.5" width="17" height="11" rx="1.5"/><path d="M7 14h.01M10 14h6.5"/>`),
  up: icon(svg`<path d="M12 19V6M6.5 11 12 5.5 17.5 11"/>`),
  newFolder: icon(
    svg`<path d="M3.5 7.5a2 2 0 0 1 2-2h3.6l2.4 2.5h7a2 2 0 0 1 2 2v7.5a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2zM12 11v5M9.5 13.5h5"/>`,
  ),
  hidden: icon(svg`<path d="M3 12s3.3-6 9-6 9 6 9 6-3.3 6-9 6-9-6-9-6z"/><circle cx="12" cy="12" r="2.5"/>`),
  info: icon(svg`<circle cx="12" cy="12" r="9"/><path d="M12 11v5M12 8h.01"/>`),
  question: icon(
    svg`<circle cx="12" cy="12" r="9"/><path d="M9.6 9.3a2.5 2.5 0 0 1 4.9.7c0 1.7-2.5 2.2-2.5 3.7M12 16.8h.01"/>`,
  ),
  warning: icon(
    svg`<path d="M10.4 4.6 2.9 17.5A1.9 1.9 0 0 0 4.5 20.3h15a1.9 1.9 0 0 0 1.6-2.8L13.6 4.6a1.85 1.850 0 0 0-3.2 0zM12 9.5v4M12 16.8h.01"/>`,
  ),
  error: icon(svg`<circle cx="12" cy="12" r="9"/><path d="m9 9 6 6M15 9l-6 6"/>`),
}
