/** The part of the package that the shell uses. */
declare module "x11" {
  // Check the error first: on failure the value can't be relied on.
  type Answer<Value> = (error: Error | null, value: Value) => void

  export interface Property {
    type: number
    /**
     * Bits of each unit in `data`: 8, 16 or 32. With 32, twelve bytes hold three numbers. A
     * property that doesn't exist answers with type and format 0.
     */
    format: number
    data: Buffer
  }

  export interface XEvent {
    name: string
    wid: number
    /** Of a change of form: whose, and whether the window is still cut. */
    window?: number
    shaped?: number
    atom?: number
    overrideRedirect?: boolean
    /** Of a window that has gone into another. */
    parent?: number
    x?: number
    y?: number
    width?: number
    height?: number
  }

  export interface Geometry {
    width: number
    height: number
    /** Bits of a pixel. */
    depth: number
  }

  export interface Attributes {
    visual: number
    colormap: number
  }

  export interface Place {
    destX: number
    destY: number
  }

  export interface Client {
    stream: import("node:net").Socket
    /** Known numbers of names. */
    atoms: Record<string, number>
    /**
     * With `onlyIfExists`, a name that nobody has registered gives 0 instead of a new number.
     */
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void
    /**
     * Offset and length count units of four bytes, whatever the format: a length of 2 reads at
     * most 8 bytes. Type 0 accepts any type.
     */
    GetProperty(
      ...parameters: [
        remove: 0 | 1,
        window: number,
        name: number,
        type: number,
        offset: number,
        length: number,
        answer: Answer<Property>,
      ]
    ): void
    /**
     * Mode 0 replaces the old data, 1 puts the new before it, 2 after it.
     */
    ChangeProperty(
      mode: number,
      window: number,
      name: number,
      type: number,
      units: number,
      data: Buffer,
    ): void
    /**
     * The mask replaces the one this client had on the window, so give all wanted bits together.
     */
    ChangeWindowAttributes(window: number, values: {eventMask?: number}): void
    SendEvent(destination: number, propagate: boolean, eventMask: number, event: Buffer): void
    QueryPointer(window: number, answer: Answer<{rootX: number; rootY: number}>): void
    GetGeometry(window: number, answer: Answer<Geometry>): void
    GetWindowAttributes(window: number, answer: Answer<Attributes>): void
    TranslateCoordinates(from: number, to: number, x: number, y: number, answer: Answer<Place>): void
    /** A number for something new. */
    AllocID(): number
    CreatePixmap(id: number, like: number, depth: number, width: number, height: number): void
    FreePixmap(id: number): void
    /**
     * By default child windows are left out when copying from a window; a `subwindowMode` of 1
     * includes them.
     */
    CreateGC(id: number, like: number, values: {subwindowMode?: number}): void
    FreeGC(id: number): void
    /**
     * Both sides must have the same depth, or the server refuses with an error.
     */
    CopyArea(
      ...parameters: [
        from: number,
        to: number,
        context: number,
        fromX: number,
        fromY: number,
        toX: number,
        toY: number,
        width: number,
        height: number,
      ]
    ): void
    /**
     * A depth other than the parent's needs a border pixel and a colormap of its own, or the
     * request fails.
     */
    CreateWindow(
      ...parameters: [
        id: number,
        parent: number,
        x: number,
        y: number,
        width: number,
        height: number,
        borderWidth: number,
        depth: number,
        kind: number,
        visual: number,
        values: {
          backgroundPixmap?: number
          borderPixel?: number
          overrideRedirect?: number
          colormap?: number
        },
      ]
    ): void
    ReparentWindow(window: number, parent: number, x: number, y: number): void
    ConfigureWindow(window: number, bounds: {x: number; y: number; width: number; height: number}): void
    /**
     * Takes all windows inside with it; one that must survive has to be reparented first.
     */
    DestroyWindow(window: number): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    require<Extension>(name: string, answer: Answer<Extension>): void
    on(event: "event", listener: (event: XEvent) => void): void
    /**
     * Requests without an answer report their failure here, some time after the call.
     */
    on(event: "error" | "end", listener: (error?: Error) => void): void
    terminate(): void
  }

  export interface Display {
    client: Client
    screen: {root: number; pixel_width: number; pixel_height: number}[]
  }

  export const eventMask: Record<string, number>
  export function createClient(answer: Answer<Display>): Client
}
