import {setTimeout as sleep} from "node:timers/promises"
import type {Session} from "../browser/connection"

/** Left, top, width, height, in true pixels of the window. */
export type Area = [x: number, y: number, width: number, height: number]

/** Time between two looks at a page that moves, in milliseconds. */
const pause = 80

/** Soft edges end where they are half transparent: behind them is the browser's white. */
const leastAlpha = 128

/**
 * The browser draws its windows opaque, so a transparent one is cut out along what its page shows. The page
 * is looked at when it changes, and only then.
 * @param evaluate runs an expression in a page that can read images
 * @param cut gives the window its new form
 */
export async function cutOut(
  session: Session,
  evaluate: <Value>(expression: string) => Promise<Value>,
  cut: (areas: Area[]) => unknown,
  scaleFactor: number,
) {
  // These pictures only tell of a change: they come without transparency.
  session.on("Page.screencastFrame", async ({metadata, sessionId}) => {
    try {
      const {data} = await session.send("Page.captureScreenshot", {format: "png"})
      const [width, height] = [metadata.deviceWidth, metadata.deviceHeight].map(side =>
        Math.round(side * scaleFactor),
      )
      await cut(await evaluate<Area[]>(`(${findAreas})("${data}", ${width}, ${height}, ${leastAlpha})`))
      await sleep(pause)
      await session.send("Page.screencastFrameAck", {sessionId}) // the next one may come
    } catch {} // the window is gone
  })
  await session.send("Emulation.setDefaultBackgroundColorOverride", {color: {r: 0, g: 0, b: 0, a: 0}})
  await session.send("Page.startScreencast", {format: "jpeg", quality: 1, maxWidth: 16, maxHeight: 16})
}

/** Runs in a page as text: covers what a picture shows with areas, one for equal runs of neighbouring rows. */
const findAreas = `async (data, width, height, leastAlpha) => {
  const picture = await createImageBitmap(await (await fetch("data:image/png;base64," + data)).blob())
  const context = new OffscreenCanvas(width, height).getContext("2d")
  context.drawImage(picture, 0, 0, width, height)
  const points = context.getImageData(0, 0, width, height).data
  const areas = []
  let open = new Map()
  for (let y = 0; y < height; y++) {
    const row = new Map()
    for (let x = 0; x < width; x++) {
      const start = x
      while (x < width && points[(y * width + x) * 4 + 3] >= leastAlpha) x++
      if (x === start) continue
      const key = start + " " + x
      const area = open.get(key) ?? [start, y, x - start, 0]
      if (!area[3]++) areas.push(area)
      row.set(key, area)
    }
    open = row
  }
  return areas
}`
