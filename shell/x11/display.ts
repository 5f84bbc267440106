/// <reference path="./x11.d.ts" />
import type {Client, Display, Property, XEvent} from "x11"
import {Emitter} from "../events"
import type {Point, Rectangle} from "../types"

interface Xinerama {
  QueryScreens(answer: (error: Error | null, screens: Rectangle[]) => void): void
}

interface ScreenSaver {
  QueryInfo(window: number, answer: (error: Error | null, info: {idle: number}) => void): void
}

interface Shape {
  Op: {Set: number}
  Kind: {Bounding: number}
  Mask(operation: number, kind: number, window: number, x: number, y: number, bitmap: number): void
  Rectangles(operation: number, kind: number, window: number, x: number, y: number, areas: number[][]): void
  SelectInput(window: number, enable: 0 | 1): void
}

/** Events of the whole screen and of changed properties, as a window manager's clients see them. */
const clientMessageMask = 0x180000

/** Turns the package's callbacks into promises. */
export const ask = <Value>(call: (answer: (error: Error | null, value: Value) => void) => void) =>
  new Promise<Value>((resolve, reject) => call((error, value) => (error ? reject(error) : resolve(value))))

/** A connection to the X server, for what the browser cannot tell or do. Positions are in true pixels. */
export class XDisplay {
  readonly events = new Emitter<[XEvent]>()
  /** The server is gone; nothing more is answered. */
  readonly ended = new Emitter()
  #shape?: Promise<Shape>
  readonly #atoms = new Map<string, Promise<number>>()

  private constructor(private readonly display: Display) {
    this.client.on("event", event => this.events.emit(event))
    // The package would keep one table for all servers, each of which gives the names other numbers.
    this.client.atoms = {...this.client.atoms}
    this.client.stream.on("close", () => this.ended.emit())
    // Errors of single requests: mostly windows that closed meanwhile.
    this.client.on("error", () => {})
  }

  static async connect(): Promise<XDisplay> {
    const {default: x11} = (await import("x11")) as unknown as {default: typeof import("x11")}
    return new XDisplay(
      await ask<Display>(answer => x11.createClient(answer).on("error", error => answer(error!, undefined!))),
    )
  }

  get client(): Client {
    return this.display.client
  }

  get root() {
    return this.display.screen[0]!.root
  }

  atom(name: string): Promise<number> {
    let atom = this.#atoms.get(name)
    if (!atom) this.#atoms.set(name, (atom = ask(answer => this.client.InternAtom(false, name, answer))))
    return atom
  }

  async property(window: number, name: string): Promise<Buffer> {
    const atom = await this.atom(name)
    const {data} = await ask<Property>(answer =>
      this.client.GetProperty(0, window, atom, 0, 0, 100_000, answer),
    )
    return data
  }

  async numbers(window: number, name: string): Promise<number[]> {
    const data = await this.property(window, name)
    return Array.from({length: data.length >> 2}, (_, index) => data.readUInt32LE(index * 4))
  }

  async setNumbers(window: number, name: string, type: string, values: number[]) {
    const [nameAtom, typeAtom] = await Promise.all([this.atom(name), this.atom(type)])
    const data = Buffer.from(Uint32Array.from(values).buffer)
    this.client.ChangeProperty(0, window, nameAtom, typeAtom, 32, data)
  }

  async setText(window: number, name: string, text: string) {
    const [nameAtom, typeAtom] = await Promise.all([this.atom(name), this.atom("UTF8_STRING")])
    this.client.ChangeProperty(0, window, nameAtom, typeAtom, 8, Buffer.from(text))
  }

  /** Asks the window manager for something about a window. */
  async tellManager(window: number, name: string, values: number[]) {
    const message = Buffer.alloc(32)
    message.writeUInt8(33, 0) // client message
    message.writeUInt8(32, 1) // of 32-bit values
    message.writeUInt32LE(window, 4)
    message.writeUInt32LE(await this.atom(name), 8)
    for (const [index, value] of values.entries()) message.writeUInt32LE(value, 12 + 4 * index)
    this.client.SendEvent(this.root, false, clientMessageMask, message)
  }

  async monitors(): Promise<Rectangle[]> {
    try {
      const xinerama = await ask<Xinerama>(answer => this.client.require("xinerama", answer))
      const screens = await ask<Rectangle[]>(answer => xinerama.QueryScreens(answer))
      if (screens.length) return screens
    } catch {} // an old or small server: one screen
    const {pixel_width: width, pixel_height: height} = this.display.screen[0]!
    return [{x: 0, y: 0, width, height}]
  }

  async pointer(): Promise<Point> {
    const {rootX: x, rootY: y} = await ask<{rootX: number; rootY: number}>(answer =>
      this.client.QueryPointer(this.root, answer),
    )
    return {x, y}
  }

  /** The extension that gives windows other forms than rectangles. */
  shape(): Promise<Shape> {
    this.#shape ??= ask<Shape>(answer => this.client.require("shape", answer))
    return this.#shape
  }

  /** Milliseconds since the last key or pointer input. */
  async idleTime(): Promise<number> {
    const saver = await ask<ScreenSaver>(answer => this.client.require("screen-saver", answer))
    return (await ask<{idle: number}>(answer => saver.QueryInfo(this.root, answer))).idle
  }

  /** How many true pixels the desktop gives to one of a page. */
  async scaleFactor(): Promise<number> {
    const resources = (await this.property(this.root, "RESOURCE_MANAGER")).toString("latin1")
    const dotsPerInch = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1] ?? 96)
    return Math.max(1, dotsPerInch / 96)
  }
}
