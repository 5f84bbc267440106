import {Emitter} from "../events"
import type {Area, Rectangle, Size, WindowOptions} from "../types"
import {Casing} from "./casing"
import type {XDisplay} from "./display"
import {showStillPicture} from "./still-picture"

/** Masks of the X protocol: changes of a window's properties, and of the windows below the root. */
const propertyChange = 0x400000
const substructure = 0x80000

const usedAtoms = [
  "ATOM",
  "WINDOW",
  "WM_CLASS",
  "WM_HINTS",
  "WM_TRANSIENT_FOR",
  "UTF8_STRING",
  "WM_SIZE_HINTS",
  "WM_PROTOCOLS",
  "WM_DELETE_WINDOW",
  "_NET_WM_NAME",
  "_NET_WM_STATE",
  "_NET_WM_STATE_ABOVE",
  "_NET_WM_STATE_MODAL",
  "_NET_WM_STATE_SKIP_TASKBAR",
  "_NET_WM_STATE_SKIP_PAGER",
  "_NET_WM_WINDOW_TYPE",
  "_NET_WM_WINDOW_TYPE_DIALOG",
  "_NET_WM_WINDOW_TYPE_UTILITY",
]

/** `_NET_WM_STATE` messages begin with what to do. */
const [remove, add] = [0, 1]
/** What `_MOTIF_WM_HINTS` lets the user do. */
const [resize, move, close] = [2, 4, 32]

interface Look {
  options: WindowOptions
  /** The window in front of which this one stays, as its dialog. */
  parent?: XWindow
}

/**
 * What only the window manager can do for a window: take its frame off, keep it above others, tie a dialog
 * to its window, keep its size above a minimum.
 */
export class XWindow {
  minimumSize?: Size
  /** What is left of a window that was cut out. */
  #form?: Area[]
  #isOnTop: boolean
  /** It was made to be shown later. */
  #isWaiting: boolean
  /** Takes away the picture in front of the window. */
  #endStill?: () => void
  /** Around a window that is cut out. */
  #casing?: Casing

  constructor(
    private readonly x: XDisplay,
    /** The window that the window manager knows. */
    public id: number,
    private readonly look: Look,
  ) {
    this.minimumSize = look.options.minimumSize
    this.#isOnTop = look.options.alwaysOnTop ?? false
    this.#isWaiting = look.options.visible === false
  }

  /** Told before the window appears, so that it never shows in another form. */
  async dress() {
    const {x} = this
    const {options, parent} = this.look
    const {frame, transparent, focusable = true} = options
    if (transparent) {
      this.#casing = await Casing.around(x, this.id, options.title, options.bounds)
      this.id = this.#casing.id
    }
    const {id} = this
    if (!focusable || this.#isWaiting) await this.#setFocusable(false)
    // Nothing to see until its page has painted, or until it is shown.
    if (transparent || this.#isWaiting) await this.cut([])
    const isBare = frame === "none"
    // Flags: which of the next two fields count, what the user may do with the window and its decorations.
    // The type must be the property's own name.
    if (isBare || parent)
      await x.setNumbers(id, "_MOTIF_WM_HINTS", "_MOTIF_WM_HINTS", [
        3,
        resize | move | close,
        isBare ? 0 : 1,
        0,
        0,
      ])
    if (parent) await x.setNumbers(id, "WM_TRANSIENT_FOR", "WINDOW", [parent.id])
    if (parent || !focusable) {
      const type = parent ? "_NET_WM_WINDOW_TYPE_DIALOG" : "_NET_WM_WINDOW_TYPE_UTILITY"
      await x.setNumbers(id, "_NET_WM_WINDOW_TYPE", "ATOM", [await x.atom(type)])
    }
    if (transparent && !this.#isWaiting) await this.show()
  }

  /** Whether it takes the keyboard. Window managers ignore this property unless all nine numbers are there. */
  #setFocusable(on: boolean) {
    const normalState = 1
    // Flags: the next two fields count.
    return this.x.setNumbers(this.id, "WM_HINTS", "WM_HINTS", [3, on ? 1 : 0, normalState, 0, 0, 0, 0, 0, 0])
  }

  get #states(): string[] {
    const {options, parent} = this.look
    return [
      ...(this.#isOnTop ? ["_NET_WM_STATE_ABOVE"] : []),
      ...(options.skipTaskbar || parent ? ["_NET_WM_STATE_SKIP_TASKBAR", "_NET_WM_STATE_SKIP_PAGER"] : []),
      ...(parent ? ["_NET_WM_STATE_MODAL"] : []),
    ]
  }

  /** Told when it is there: the browser takes such states back while it shows the window. */
  async setStates() {
    await this.#casing?.settle()
    if (this.#isWaiting) this.hide()
    for (const state of this.#states) await this.#setState(add, state)
  }

  /** Leaves of the window only these areas. */
  async cut(areas: Area[]) {
    await this.#setForm(areas)
    this.release()
  }

  /** Leaves a picture in the window's place until it is cut anew. */
  async hold() {
    this.release()
    this.#endStill = await showStillPicture(this.x, this.id, this.#form ?? [])
    await this.#setForm([])
  }

  /** The picture in front of the window goes. */
  release() {
    this.#endStill?.()
    this.#endStill = undefined
  }

  /** Whether the window was moved here, and not left to the browser. */
  async setBounds(bounds: Rectangle): Promise<boolean> {
    await this.#casing?.setBounds(bounds)
    return this.#casing !== undefined
  }

  /** The browser has closed the window. */
  forget() {
    this.release()
    this.#casing?.destroy()
    this.#casing = undefined
  }

  async #setForm(areas: Area[]) {
    this.#form = areas
    const shape = await this.x.shape()
    shape.SelectInput(this.id, 1)
    shape.Rectangles(shape.Op.Set, shape.Kind.Bounding, this.id, 0, 0, areas)
  }

  async #makeWhole() {
    this.#form = undefined
    const shape = await this.x.shape()
    shape.Mask(shape.Op.Set, shape.Kind.Bounding, this.id, 0, 0, 0)
  }

  /**
   * The window is whole again, though nobody here wanted it: the window manager has taken it in with a new frame,
   * or the browser, which knows of no form, has noticed that it was moved.
   */
  async renewForm() {
    if (this.#form) await this.#setForm(this.#form)
  }

  async #setState(action: number, state: string) {
    await this.x.tellManager(this.id, "_NET_WM_STATE", [action, await this.x.atom(state)])
  }

  setAlwaysOnTop(on: boolean) {
    this.#isOnTop = on
    return this.#setState(on ? add : remove, "_NET_WM_STATE_ABOVE")
  }

  /** Takes the window off the screen and the taskbar. */
  hide() {
    const {client, root} = this.x
    client.UnmapWindow(this.id)
    const message = Buffer.alloc(32)
    message.writeUInt8(18, 0) // an UnmapNotify of our own tells the manager that it is not just iconified
    message.writeUInt32LE(root, 4)
    message.writeUInt32LE(this.id, 8)
    client.SendEvent(root, false, 0x180000, message)
  }

  /** Shows a window that was hidden. */
  async show() {
    const {x, id} = this
    const {focusable = true, transparent} = this.look.options
    if (this.#isWaiting && focusable) await this.#setFocusable(true)
    if (this.#isWaiting && !transparent) await this.#makeWhole()
    this.#isWaiting = false
    // The manager forgets a hidden window's states, and reads them from here when it comes back.
    const states = await Promise.all(this.#states.map(state => x.atom(state)))
    await x.setNumbers(id, "_NET_WM_STATE", "ATOM", states)
    x.client.MapWindow(id)
  }

  activate() {
    return this.x.tellManager(this.id, "_NET_ACTIVE_WINDOW", [2, 0, 0])
  }

  /** The browser writes these hints without a minimum each time the window changes. */
  async keepMinimumSize() {
    if (!this.minimumSize) return
    const {width, height} = this.minimumSize
    const hints = await this.x.numbers(this.id, "WM_NORMAL_HINTS")
    if (hints.length < 18 || (hints[5] === width && hints[6] === height)) return
    const minimumFlag = 16
    hints[0]! |= minimumFlag
    hints[5] = width
    hints[6] = height
    await this.x.setNumbers(this.id, "WM_NORMAL_HINTS", "WM_SIZE_HINTS", hints)
  }
}

/** Finds the browser's windows as they are made. */
export class XWindowFinder {
  readonly #appeared = new Emitter<[id: number]>()
  /** Windows that came before the first one was ordered; later ones that nobody ordered are not ours to dress. */
  #early: number[] | undefined = []
  readonly #windows = new Map<number, XWindow>()

  private constructor(private readonly x: XDisplay) {}

  /** @param className under which the browser's windows are known */
  static async start(x: XDisplay, className: string) {
    const finder = new XWindowFinder(x)
    const [motifHints, normalHints, managerState] = await Promise.all([
      x.atom("_MOTIF_WM_HINTS"),
      x.atom("WM_NORMAL_HINTS"),
      x.atom("WM_STATE"),
    ])
    // Known beforehand, because a new window waits for nobody.
    await Promise.all([x.shape(), ...usedAtoms.map(name => x.atom(name))])
    const unknown = new Set<number>()
    const isOurs = async (id: number) =>
      (await x.property(id, "WM_CLASS").catch(() => "")).toString().split("\0")[1] === className
    // The browser has just described the window; it shows it next.
    const welcome = async (id: number) => {
      if (unknown.delete(id) && (await isOurs(id))) finder.#announce(id)
    }
    x.events.event(async event => {
      if (event.name === "CreateNotify" && !event.overrideRedirect) {
        unknown.add(event.wid)
        x.client.ChangeWindowAttributes(event.wid, {eventMask: propertyChange})
        // A busy host hears of the window after it was described.
        const hints = await x.numbers(event.wid, "_MOTIF_WM_HINTS").catch(() => [])
        if (hints.length) await welcome(event.wid)
      } else if (event.name === "DestroyNotify") {
        unknown.delete(event.wid)
        finder.#windows.get(event.wid)?.forget()
        finder.#windows.delete(event.wid)
      } else if (event.name === "PropertyNotify" && event.atom === normalHints) {
        await finder.#windows.get(event.wid)?.keepMinimumSize()
      } else if (event.name === "PropertyNotify" && event.atom === managerState) {
        await finder.#windows.get(event.wid)?.renewForm()
      } else if (event.name === "ShapeNotify" && !event.shaped) {
        await finder.#windows.get(event.window!)?.renewForm()
      } else if (event.name === "PropertyNotify" && event.atom === motifHints) {
        await welcome(event.wid)
      }
    })
    x.client.ChangeWindowAttributes(x.root, {eventMask: substructure | propertyChange})
    for (const id of await x.numbers(x.root, "_NET_CLIENT_LIST")) if (await isOurs(id)) finder.#announce(id)
    return finder
  }

  #announce(id: number) {
    if (this.#early && !this.#early.includes(id)) this.#early.push(id)
    else if (!this.#windows.has(id)) this.#appeared.emit(id)
  }

  /** Dresses the browser's next window. Windows open one at a time, so it is the one that was ordered. */
  async next(look: Look): Promise<XWindow> {
    const early = this.#early?.[0]
    this.#early = undefined
    const id = early ?? (await this.#nextId())
    const window = new XWindow(this.x, id, look)
    this.#windows.set(id, window)
    await window.dress()
    this.#windows.set(window.id, window)
    return window
  }

  #nextId() {
    return new Promise<number>(resolve => {
      const stop = this.#appeared.event(id => {
        stop()
        resolve(id)
      })
    })
  }
}
