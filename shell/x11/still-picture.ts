import type {Attributes, Geometry, Place} from "x11"
import type {Area} from "../types"
import {ask, type XDisplay} from "./display"

/** Windows beneath this one, into which browsers may draw, are copied too. */
const includeInferiors = 1
const inputOutput = 1

/**
 * Puts a picture of a window, as it looks now, in front of it. Answers the function that takes it away.
 * @param form of the window, which may be cut out
 */
export async function showStillPicture(x: XDisplay, window: number, form: Area[]): Promise<() => void> {
  const {client, root} = x
  const [{width, height, depth}, {visual, colormap}, {destX, destY}, shape] = await Promise.all([
    ask<Geometry>(answer => client.GetGeometry(window, answer)),
    ask<Attributes>(answer => client.GetWindowAttributes(window, answer)),
    ask<Place>(answer => client.TranslateCoordinates(window, root, 0, 0, answer)),
    x.shape(),
  ])
  const [picture, pen, still] = [client.AllocID(), client.AllocID(), client.AllocID()]
  client.CreatePixmap(picture, window, depth, width, height)
  client.CreateGC(pen, window, {subwindowMode: includeInferiors})
  client.CopyArea(window, picture, pen, 0, 0, 0, 0, width, height)
  client.CreateWindow(still, root, destX, destY, width, height, 0, depth, inputOutput, visual, {
    backgroundPixmap: picture,
    borderPixel: 0,
    overrideRedirect: 1,
    colormap,
  })
  shape.Rectangles(shape.Op.Set, shape.Kind.Bounding, still, 0, 0, form)
  client.MapWindow(still)
  client.FreeGC(pen)
  client.FreePixmap(picture)
  return () => client.DestroyWindow(still)
}
