import type {MessageBoxOptions, Rectangle, Size} from "../types"

/** Message boxes are as high as their text; the page corrects the estimate, which is seldom seen. */
export function messageSize({message, detail = "", buttons}: MessageBoxOptions): Size {
  const width = Math.min(620, Math.max(440, 120 + buttons.join("").length * 9 + buttons.length * 44))
  const textWidth = width - 100
  const lines = (text: string, size: number) =>
    text
      .split("\n")
      .reduce((count, line) => count + Math.max(1, Math.ceil((widthOf(line) * size) / textWidth)), 0)
  const detailHeight = detail ? 6 + lines(detail, 13) * 20 : 0
  return {width, height: Math.min(600, 100 + lines(message, 15) * 22 + detailHeight)}
}

/** In units of the font's size: ideographs are square, Latin letters about half as wide. */
const widthOf = (text: string) => [...text].reduce((sum, letter) => sum + (letter > "\u2e7f" ? 1 : 0.53), 0)

/** Over the middle of the window it belongs to, a little higher, and always inside the work area. */
export function centerOver({width, height}: Size, over: Rectangle, area: Rectangle): Rectangle {
  const clamp = (value: number, from: number, room: number) =>
    Math.round(Math.max(from, Math.min(value, from + room)))
  return {
    x: clamp(over.x + (over.width - width) / 2, area.x, area.width - width),
    y: clamp(over.y + (over.height - height) * 0.42, area.y, area.height - height),
    width,
    height,
  }
}
