import {beforeEach, describe, expect, it, vi} from "vitest"
import {replaceServiceConfig, serviceConfig} from "../../config/folivant-services"
import {openWebsite} from "../../packages/core/channels/shell"
import * as channels from "../../packages/core/channels/window"
import {createStandInShell, type StandInWindow} from "../../testing/stand-in-shell"
import {createIpc} from "../ipc"
import {ApplicationWindows, type CreateWindowOptions, registerShellIpc, registerWindowIpc} from "."
import {expandInto, fullWindowSize, placeWindow, stepAside} from "./place"

describe("the place of a window", () => {
  const area = {x: 0, y: 40, width: 1920, height: 1040}
  it("fits the screen", () => {
    expect(fullWindowSize(area)).toEqual({width: 1560, height: 957})
    // On this small area both sides lose 48: 800 becomes 752 and 600 becomes 552.
    expect(fullWindowSize({width: 800, height: 600})).toEqual({width: 752, height: 552})
  })
  it("is the centre, or near a point but on the screen", () => {
    const size = {width: 1560, height: 957}
    // Centred in the area, not on the screen's origin: x is (1920 - 1560) / 2 = 180, y is 40 +
    // (1040 - 957) / 2 = 81.5, rounded to 82.
    expect(placeWindow(area, size)).toMatchObject({x: 180, y: 82})
    expect(placeWindow(area, size, {x: 100, y: 100})).toMatchObject({x: 76, y: 76})
    expect(placeWindow(area, size, {x: 100, y: 0})).toMatchObject({x: 76, y: 76})
    // Held back by the far edges: 1920 - 1560 = 360 and 40 + 1040 - 957 = 123, so the window ends
    // exactly where the area does.
    expect(placeWindow(area, size, {x: 1900, y: 1000})).toMatchObject({x: 360, y: 123})
  })
  it("leaves the windows that are there in sight", () => {
    const first = placeWindow(area, {width: 1560, height: 957})
    const second = stepAside(area, first, [first])
    expect(second).toMatchObject({x: 208, y: 87})
    // The wanted place is free here, so it comes back unchanged.
    expect(stepAside(area, first, [second])).toEqual(first)
    // Steps go on until a free place is found: x goes from 180 to 208 to 236, 28 at a time.
    expect(stepAside(area, first, [first, second])).toMatchObject({x: 236, y: 87})
  })
  it("grows around its centre", () => {
    // The centre is (1330, 490), which would put the corner at x 550 and y 11.5. The size doesn't
    // fit there, so the corner moves to 360 and 40.
    expect(expandInto(area, {x: 900, y: 100, width: 860, height: 780})).toEqual({
      x: 360,
      y: 40,
      width: 1560,
      height: 957,
    })
  })
})

it("opens pages of the maker's website, which learns the region", async () => {
  const {shell, invoke, createWindow} = createStandInShell()
  const opened: string[] = []
  const desktop = {...shell.desktop, openAddress: async (address: string) => void opened.push(address)}
  const ipc = createIpc(shell.bridge, shell.windows, (_channel, _sender, answer) => answer())
  registerShellIpc({ipc, desktop, networkRegion: {currentRegion: () => "github"}})
  // Taken out before the replacement, to be put back at the end: the configuration is shared by
  // the whole module.
  const {websiteBase} = serviceConfig
  replaceServiceConfig({websiteBase: "https://example.com/"})
  const open = (path: string) => invoke(createWindow(), openWebsite.name, path)
  await open("help/start")
  await expect(open("../x?y")).rejects.toThrow("Invalid website path")
  // One entry also shows that the refused path was not opened. The region "github" reaches the
  // website as `source=global`.
  expect(opened).toEqual(["https://example.com/help/start?source=global"])
  replaceServiceConfig({websiteBase})
})

describe("application windows", () => {
  let desktop: ReturnType<typeof createStandInShell>
  let windows: ApplicationWindows
  const create = async (options?: CreateWindowOptions) =>
    (await windows.createMainWindow(options)) as unknown as StandInWindow

  beforeEach(() => {
    vi.spyOn(console, "log").mockImplementation(() => {})
    desktop = createStandInShell()
    const {shell} = desktop
    const ipc = createIpc(shell.bridge, shell.windows, (_channel, _sender, answer) => answer())
    windows = new ApplicationWindows({shell, ipc, page: "app/index.html"})
    // Without these handlers the close request of the last test would have nobody to answer it.
    registerWindowIpc({ipc, windows})
  })

  it("start small for the welcome screen and grow once", async () => {
    const window = await create({onboarding: true})
    expect(window).toMatchObject({bounds: {width: 860, height: 780}, minimumSize: {width: 540, height: 480}})
    await windows.expandOnboardingWindow(window as never)
    expect(window).toMatchObject({bounds: {width: 1560, height: 957}, minimumSize: {width: 960, height: 640}})
    window.setBounds({width: 1000})
    // The second call must leave both size and place to the user: the width of 1000 set in between
    // stays.
    await windows.expandOnboardingWindow(window as never)
    expect(window.bounds.width).toBe(1000)
  })

  it("come back from a crash with their record instead of their first file", async () => {
    const window = await create({identity: 7, openFile: "/a.md"})
    expect(window.parameters).toMatchObject({
      "window-id": "7",
      "window-retrive": "false",
      "open-file": "/a.md",
    })
    window.killPage()
    expect(window.html).toContain("Renderer stopped: killed (9)")
    // An ordinary link on the recovery page doesn't disturb it; the reload link after it still
    // works.
    window.raise("onLink", "https://example.com")
    window.raise("onLink", "folivant-recovery://reload")
    expect(window.content).toBe("page")
    // The identity stays 7, but the file is no longer passed, so the reloaded page relies on its
    // record.
    expect(window.parameters).toMatchObject({"window-id": "7", "window-retrive": "true", "open-file": ""})
    // A page of ours has no such power.
    window.raise("onLink", "folivant-recovery://close")
    expect(window.isDestroyed).toBe(false)
  })

  it("give a hanging page twelve seconds", async () => {
    const window = await create()
    // Switched on only now, so that the window is created with real timers.
    vi.useFakeTimers()
    window.raise("onUnresponsive")
    vi.advanceTimersByTime(11_000)
    window.raise("onResponsive")
    vi.advanceTimersByTime(11_000)
    // 22 seconds have passed since the page hung. Had the answer after 11 not ended the wait, the
    // recovery page would be showing.
    expect(window.content).toBe("page")
    window.raise("onUnresponsive")
    vi.advanceTimersByTime(12_000)
    expect(window.html).toContain("Renderer became unresponsive")
    vi.useRealTimers()
  })

  it("are put away by their close button and called back", async () => {
    const window = await create()
    await desktop.invoke(window, channels.close.name)
    expect(window.isDestroyed).toBe(false)
    // Either way of putting the window away will do; the next lines need it back in both respects.
    expect(window.isMinimised || !window.isVisible).toBe(true)
    expect(windows.hidden.restore()).toBe(true)
    expect([window.isMinimised, window.isVisible]).toEqual([false, true])
    // Nothing is left to call back, which the caller learns from `false`.
    expect(windows.hidden.restore()).toBe(false)
  })
})
