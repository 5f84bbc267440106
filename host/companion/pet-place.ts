import type {Edges} from "../../packages/core/channels/companion"
import type {Rectangle, Size} from "../../shell"

/** Where the pet, its list of tasks and its panel stand on the screen. All lengths are in the desktop's pixels. */
export interface Point {
  x: number
  y: number
}
export type Side = "left" | "right"

export const petSize: Size = {width: 168, height: 204}
const agendaWidth = 244
export const smallestPanel: Size = {width: 300, height: 320}
const panelGap = 10

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

/** The pet's rectangle, without its list. */
export const petBounds = (pet: Point): Rectangle => ({...pet, ...petSize})

/** At the bottom right, a little away from the edges. */
export const defaultPlace = ({x, y, width, height}: Rectangle): Point => ({
  x: Math.max(x, x + width - petSize.width - 14),
  y: Math.max(y, y + height - petSize.height - 12),
})

/** The place pulled onto the screen. */
export const pullInside = (pet: Point, {x, y, width, height}: Rectangle): Point => ({
  x: clamp(pet.x, x, x + width - petSize.width),
  y: clamp(pet.y, y, y + height - petSize.height),
})

/** On which side of the pet its list has room. */
export function agendaSide(pet: Point, {x, width}: Rectangle): Side {
  const left = pet.x - x
  const right = x + width - pet.x - petSize.width
  return right < agendaWidth && left > right ? "left" : "right"
}

/** The pet's window, which grows by the list while that shows. */
export const petWindowBounds = (pet: Point, side?: Side): Rectangle => ({
  x: pet.x - (side === "left" ? agendaWidth : 0),
  y: pet.y,
  width: petSize.width + (side ? agendaWidth : 0),
  height: petSize.height,
})

/** Beside the pet, at its right if there is room; the feet of both are level. */
export function panelBoundsBesidePet(pet: Point, workArea: Rectangle, size: Size): Rectangle {
  const width = Math.min(size.width, workArea.width)
  const height = Math.min(size.height, workArea.height)
  const rightEdge = workArea.x + workArea.width
  const rightStart = pet.x + petSize.width + panelGap
  const leftEnd = pet.x - panelGap
  const [rightRoom, leftRoom] = [rightEdge - rightStart, leftEnd - workArea.x]
  const isRight = rightRoom >= width || (leftRoom < width && rightRoom > leftRoom)
  return {
    x: clamp(isRight ? rightStart : leftEnd - width, workArea.x, rightEdge - width),
    y: clamp(pet.y + petSize.height - height, workArea.y, workArea.y + workArea.height - height),
    width,
    height,
  }
}

/** The panel after some of its edges have gone a way. The others stay, also when it can't get smaller. */
export function stretchPanel(from: Rectangle, edges: Edges, by: Point): Rectangle {
  const width = Math.max(smallestPanel.width, from.width + edges.x * by.x)
  const height = Math.max(smallestPanel.height, from.height + edges.y * by.y)
  return {
    x: edges.x < 0 ? from.x + from.width - width : from.x,
    y: edges.y < 0 ? from.y + from.height - height : from.y,
    width,
    height,
  }
}
