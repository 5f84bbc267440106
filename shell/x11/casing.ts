import type {Rectangle} from "../types"
import type {XDisplay} from "./display"

const inputOutput = 1
/** Masks of the X protocol: changes of a window's properties, and of its place and life. */
const [propertyChange, structureNotify] = [0x400000, 0x20000]
const configureNotify = 22
/** Of `WM_NORMAL_HINTS`: the place and the size are what the user wants. */
const isPlaced = 3

/**
 * A window of ours around one of the browser's. The browser makes its windows whole whenever they move; this one keeps
 * the form in which it is cut, and never takes the keyboard with it.
 */
export class Casing {
  readonly #stopKeeping: () => void

  private constructor(
    private readonly x: XDisplay,
    readonly id: number,
    private readonly content: number,
    private bounds: Rectangle,
  ) {
    // A window manager that had begun to look after the content gives it up, and takes it off the screen.
    this.#stopKeeping = x.events.event(({name, wid, parent}) => {
      if (wid !== content) return
      if (name === "ReparentNotify" && parent !== id) x.client.ReparentWindow(content, id, 0, 0)
      if (name === "ReparentNotify" || name === "UnmapNotify") x.client.MapWindow(content)
    })
  }

  /** @param bounds of the content, as pages count */
  static async around(x: XDisplay, content: number, title: string, bounds: Rectangle): Promise<Casing> {
    const {client, root} = x
    const id = client.AllocID()
    const casing = new Casing(x, id, content, bounds)
    const {x: left, y: top, width, height} = await casing.#truePixels()
    client.CreateWindow(id, root, left, top, width, height, 0, 0, inputOutput, 0, {})
    const hints = [isPlaced, left, top, width, height, ...Array<number>(13).fill(0)]
    await Promise.all([
      x.setText(id, "_NET_WM_NAME", title),
      x.setNumbers(id, "WM_NORMAL_HINTS", "WM_SIZE_HINTS", hints),
      // Else the manager ends our connection when somebody closes the window.
      x.setNumbers(id, "WM_PROTOCOLS", "ATOM", [await x.atom("WM_DELETE_WINDOW")]),
    ])
    client.ChangeWindowAttributes(content, {eventMask: propertyChange | structureNotify})
    client.ReparentWindow(content, id, 0, 0)
    return casing
  }

  async #truePixels(): Promise<Rectangle> {
    const scale = await this.x.scaleFactor()
    const {x, y, width, height} = this.bounds
    const [left, top, wide, high] = [x, y, width, height].map(length => Math.round(length * scale))
    return {x: left!, y: top!, width: wide!, height: high!}
  }

  async setBounds(bounds: Rectangle) {
    this.bounds = bounds
    const {client} = this.x
    const {x, y, width, height} = await this.#truePixels()
    client.ConfigureWindow(this.id, {x, y, width, height})
    client.ConfigureWindow(this.content, {x: 0, y: 0, width, height})
    // The browser wouldn't notice that it was moved.
    const message = Buffer.alloc(32)
    message.writeUInt8(configureNotify, 0)
    message.writeUInt32LE(this.content, 4)
    message.writeUInt32LE(this.content, 8)
    message.writeInt16LE(x, 16)
    message.writeInt16LE(y, 18)
    message.writeUInt16LE(width, 20)
    message.writeUInt16LE(height, 22)
    client.SendEvent(this.content, false, structureNotify, message)
  }

  /** The browser may have put its window elsewhere while it opened it. */
  settle() {
    return this.setBounds(this.bounds)
  }

  destroy() {
    this.#stopKeeping()
    this.x.client.DestroyWindow(this.id)
  }
}
