/**
 * Reads a sketch from its JSON text and draws it as an SVG picture with one path for each stroke.
 */
type Point = readonly [x: number, y: number]

/** What stands in a ".sketch" file. */
export interface Sketch {
  strokes: Point[][]
}

/**
 * Blank text, as in a new file, gives no strokes; malformed JSON throws.
 */
export const parseSketch = (text: string): Sketch => (text.trim() ? JSON.parse(text) : {strokes: []})

/**
 * The points [1, 2] and [3, 4] become "M1 2L3 4".
 */
export const pathOf = (stroke: readonly Point[]) => `M${stroke.map(point => point.join(" ")).join("L")}`

/** The picture that notes show. */
export const sketchPicture = ({strokes}: Sketch) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 300" width="600" height="300"><g fill="none" stroke="#7a6be0" stroke-width="3" stroke-linecap="round" stroke-linejoin="round">${strokes.map(stroke => `<path d="${pathOf(stroke)}"/>`).join("")}</g></svg>`
