/*
 * Opens windows through a running shell on an X display and reads back, over a second connection,
 * the properties and the form that XWindow gave them. The shell, the display and the first
 * window's session are shared by all tests, so each test opens a window of its own. Every check
 * goes through the id that the window's xWindow promise yields.
 */
import {spawnSync} from "node:child_process"
import {isDeepStrictEqual} from "node:util"
import {afterAll, beforeAll, describe, expect, it} from "vitest"
import {startDisplay} from "../../testing/display"
import type {Session} from "../browser/connection"
import {startTestShell, type TestShell, until} from "../test-shell"
import type {Area, WindowOptions} from "../types"
import {XDisplay} from "./display"

/**
 * An error is set only when the program cannot be started; its exit code doesn't matter here.
 */
const hasServer = spawnSync("Xvfb", ["-help"]).error === undefined

describe.skipIf(!hasServer)("a window's marks for the window manager", () => {
  let stopDisplay: () => void
  let display: XDisplay
  let test: TestShell
  let opener: Session
  beforeAll(async () => {
    stopDisplay = await startDisplay()
    display = await XDisplay.connect()
    test = await startTestShell({isHeaded: true})
    // The first window comes with the browser; the others are opened by it.
    const {id} = await test.openWindow()
    opener = test.shell.windows.get(id)!.target!.session
  })
  afterAll(async () => {
    await test?.stop()
    display?.client.terminate()
    stopDisplay()
  })

  const open = async (options: Partial<WindowOptions>) => {
    const bounds = {x: 50, y: 50, width: 300, height: 200}
    const window = test.shell.windows.create({title: "Dressed", bounds, ...options})
    await window.loadPage("../shell/blank.html")
    let id = 0
    // The promise resolves after dress has run, so for a transparent window this is the id of the
    // casing, not of the browser's window inside it.
    test.shell.windows.get(window.id)!.xWindow.then(marked => (id = marked!.id))
    await until(() => id)
    return {window, id, numbers: (property: string) => display.numbers(id, property)}
  }

  it("are there though the host was busy while the window opened", async () => {
    // Spinning blocks the event loop for half a second, so CreateNotify is handled late and the
    // finder has to read the hints itself instead of waiting for a PropertyNotify.
    const stop = opener.on("Page.windowOpen", () => {
      for (const end = Date.now() + 500; Date.now() < end; );
    })
    const {numbers} = await open({frame: "none"})
    stop()
    // Index 2 holds the decorations: a bare window gets 3, 38, 0, 0, 0, a framed dialog has 1
    // there.
    expect((await numbers("_MOTIF_WM_HINTS"))[2]).toBe(0)
  })

  it("are whole when a hidden window is shown", async () => {
    const [takesKeyboard, normal] = [1, 1]
    const {window, numbers} = await open({visible: false, alwaysOnTop: true})
    expect(await numbers("WM_HINTS")).toEqual([3, 0, normal, 0, 0, 0, 0, 0, 0])
    window.show()
    await until(async () => (await numbers("WM_HINTS"))[1] === takesKeyboard)
    const above = await display.atom("_NET_WM_STATE_ABOVE")
    await until(async () => (await numbers("_NET_WM_STATE")).includes(above))
  })

  it("leave of a window what its page shows, wherever it is moved", async () => {
    const {window, id} = await open({frame: "none", transparent: true})
    const shape = (await display.shape()) as unknown as {
      SelectInput(id: number, on: number): void
      GetRectangles(
        id: number,
        kind: number,
        answer: (error: unknown, form: {rectangles: unknown}) => void,
      ): void
    }
    const form = () =>
      new Promise(resolve => shape.GetRectangles(id, 0, (_, {rectangles}) => resolve(rectangles)))
    const areas: Area[] = [[10, 20, 30, 40]]
    window.setOutline(areas)
    await until(async () => isDeepStrictEqual(await form(), areas))

    // Comparing the form at the end is not enough, since renewForm would restore a lost one; the
    // count shows that it was never lost in between.
    let changes = 0
    shape.SelectInput(id, 1)
    const stop = display.events.event(({name}) => name === "ShapeNotify" && changes++)
    window.setBounds({x: 90, y: 60, width: 320})
    // The browser makes its windows whole when it notices such a change.
    await until(async () => (await window.evaluate("[screenX, screenY, innerWidth].join()")) === "90,60,320")
    expect(await form()).toEqual(areas)
    expect(changes).toBe(0)
    stop()
  })
})
