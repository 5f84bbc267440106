/*
 * Tests the parts of the companion one by one: placing, resizing, poses, agendas and notices, then
 * a whole Companion on hand-made shell objects. The placing tests are plain arithmetic on one
 * shared screen and panel. The notice test runs on fake time, which is reset after each test. The
 * last test holds back the pointer's answers to force an order of events that is rare in real use.
 */
import {access, mkdtemp, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, expect, it, vi} from "vitest"
import type {Desktop, ShellWindow} from "../../shell"
import {eventually} from "../../testing/eventually"
import {Agendas} from "./agendas"
import {Companion, type CompanionOptions} from "./companion"
import {Notices} from "./notices"
import {
  agendaSide,
  defaultPlace,
  panelBoundsBesidePet,
  petWindowBounds,
  pullInside,
  stretchPanel,
} from "./pet-place"
import {choosePose} from "./poses"

/**
 * Spans x from 100 to 1300 and y from 30 to 830. It doesn't start at zero, so code that forgets
 * the screen's offset fails.
 */
const screen = {x: 100, y: 30, width: 1200, height: 800}
const panel = {width: 344, height: 560}

afterEach(() => vi.useRealTimers())

it("keeps pet, list and panel on the screen, side by side", () => {
  const corner = defaultPlace(screen)
  // The pet's window is 168 by 204 and keeps 14 and 12 away from the edges, which gives x 1118 and
  // y 614.
  expect(corner).toEqual({x: 1300 - 168 - 14, y: 830 - 204 - 12})
  expect(pullInside({x: 5000, y: -5}, screen)).toEqual({x: 1132, y: 30})

  expect(agendaSide(corner, screen)).toBe("left")
  // The list adds 244 to the width, and on the left the window must start earlier by as much, at
  // 874, for the pet to stay in place.
  expect(petWindowBounds(corner, "left")).toMatchObject({x: corner.x - 244, width: 412})
  expect(agendaSide({x: 100, y: 100}, screen)).toBe("right")

  // The panel stands 10 to the left of the pet with their lower edges level: x is 764 and y is
  // 258.
  expect(panelBoundsBesidePet(corner, screen, panel)).toEqual({
    x: corner.x - 10 - 344,
    y: corner.y + 204 - 560,
    ...panel,
  })
  // There is no room on the left, so the panel goes to the right at 100 + 168 + 10. Level lower
  // edges would put y at -326, so it is pulled down to 30.
  expect(panelBoundsBesidePet({x: 100, y: 30}, screen, panel)).toMatchObject({x: 278, y: 30})
  const narrow = {x: 0, y: 0, width: 400, height: 300}
  // Neither side has room here: the panel is pulled back to 400 - 344 = 56, over the pet, and its
  // height is cut to the screen's 300.
  expect(panelBoundsBesidePet({x: 0, y: 0}, narrow, panel)).toEqual({x: 56, y: 0, width: 344, height: 300})
})

it.each([
  ["right", {x: 1, y: 0}, {x: 100, y: 100, width: 364, height: 560}],
  ["upper left", {x: -1, y: -1}, {x: 120, y: 340, width: 324, height: 320}],
] as const)("resizes the panel by its %s edges, down to its smallest size", (_, edges, bounds) =>
  expect(stretchPanel({x: 100, y: 100, ...panel}, edges, {x: 20, y: 900})).toEqual(bounds),
)

it("shows what just happened, then work, then sleep", () => {
  // Each case below adds one fact that outranks those before it.
  const calm = {isThinking: false, isFocused: true, hour: 14}
  expect(choosePose(calm)).toBe("focused")
  expect(choosePose({...calm, hour: 23})).toBe("sleepy")
  expect(choosePose({...calm, hour: 23, isThinking: true})).toBe("thinking")
  expect(choosePose({...calm, isThinking: true, passing: "happy"})).toBe("happy")
})

it("shows the newest window's tasks, unless one is locked", () => {
  const agendas = new Agendas()
  expect(agendas.shown).toEqual({state: "unavailable"})
  // Only the first entry is a valid item, and its extra member is dropped; reminders that aren't a
  // list become an empty one.
  agendas.set(1, {
    state: "ready",
    todos: [{title: "a", done: false, more: 1}, {title: 1}, null],
    reminders: "no",
  })
  expect(agendas.shown).toEqual({state: "ready", todos: [{title: "a", done: false}], reminders: []})
  agendas.set(2, {state: "ready"})
  // Nonsense is ignored and doesn't erase what the window told before.
  agendas.set(2, "nonsense")
  expect(agendas.shown).toEqual({state: "ready", todos: [], reminders: []})
  // Window 1 was set first and keeps its place in the map, so the lock wins by its state and not
  // by being newest.
  agendas.set(1, {state: "locked"})
  expect(agendas.shown).toEqual({state: "locked"})
  agendas.forget(1)
  expect(agendas.shown.state).toBe("ready")
})

it("shows each notice once a day, whichever window comes first", async () => {
  vi.useFakeTimers()
  let outcome: "shown" | "failed" | "silent" = "shown"
  // The listeners are called in a microtask, after notify has returned, as a real desktop answers
  // later.
  const notify = vi.fn(() => ({
    onShown: (listener: () => void) => outcome === "shown" && queueMicrotask(listener),
    onFailed: (listener: () => void) => outcome === "failed" && queueMicrotask(listener),
  }))
  const notices = new Notices({notify, canNotify: async () => true} as unknown as Desktop)
  const notice = {key: "k", title: "Call Ann", body: ""}
  // The second call comes before the first is answered; both must succeed with a single
  // notification.
  expect(await Promise.all([notices.notify(notice), notices.notify(notice)])).toEqual([true, true])
  expect(await notices.notify(notice)).toBe(true)
  expect(notify).toHaveBeenCalledOnce()
  // With 25 hours a day is over, whether counted in hours or by the calendar.
  vi.advanceTimersByTime(25 * 3_600_000)
  expect(await notices.notify(notice)).toBe(true)
  expect(notify).toHaveBeenCalledTimes(2)

  outcome = "failed"
  expect(await notices.notify({...notice, key: "other"})).toBe(false)
  outcome = "silent"
  const unanswered = notices.notify({...notice, key: "third"})
  // The desktop never answers here, so the notice must give up by itself within 8 seconds. The
  // async form lets waiting promises run between timers.
  await vi.advanceTimersByTimeAsync(8000)
  expect(await unanswered).toBe(false)
  for (const wrong of [null, {...notice, key: ""}, {...notice, title: "x".repeat(101)}, {...notice, body: 1}])
    expect(await notices.notify(wrong)).toBe(false)
})

it.runIf(process.platform === "linux")(
  "stays on the screen wherever it is dropped, while the last move still waits for the pointer",
  async () => {
    const userData = await mkdtemp(join(tmpdir(), "folivant-companion-"))
    const bounds = {x: 0, y: 0, width: 168, height: 204}
    const answers: ((pointer: {x: number; y: number}) => void)[] = []
    const window = {
      bounds,
      // Writes into the same object that the test reads, so bounds shows the latest place.
      setBounds: (next: object) => Object.assign(bounds, next),
      onClosed() {},
      onPageGone() {},
      onPageLeft() {},
      async loadPage() {},
      showInactive() {},
      destroy() {},
    }
    const desktop = {
      onDisplaysChanged() {},
      displayMatching: async () => ({workArea: screen}),
      idleTime: async () => 0,
      // Each question for the pointer stays open until the test answers it.
      pointerPosition: () => new Promise(resolve => answers.push(resolve)),
    }
    const companion = new Companion({
      shell: {
        app: {folders: {userData}},
        desktop,
        windows: {create: () => window},
        dialogs: {looks: {of: () => ({language: "en"})}},
      },
      ipc: {confine() {}, send() {}},
      activity: {onChange() {}},
    } as unknown as CompanionOptions)
    vi.stubEnv("DISPLAY", ":4096")
    await companion.setVisible(window as unknown as ShellWindow, true)
    await companion.movement.dragPet("start", 10, 10)
    const moved = companion.movement.dragPet("move")
    // The drop arrives while the move before it still has no pointer position.
    const dropped = companion.movement.dragPet("stop")
    // The pet was grabbed at 10, 10, so this asks for 1280, 810; the screen allows at most 1300 -
    // 168 = 1132 and 830 - 204 = 626.
    answers[0]!({x: 1290, y: 820})
    await Promise.all([moved, dropped])
    expect(bounds).toMatchObject({x: 1132, y: 626})
    // Its panel may move on before the pet has followed.
    await Promise.all(
      [
        {x: -10, y: 0},
        {x: -5, y: -3},
      ].map(by => companion.movement.followPanel(by)),
    )
    // Both steps count, though the second starts before the first is done: 1132 - 10 - 5 and 626 -
    // 3.
    expect(bounds).toMatchObject({x: 1117, y: 623})
    await companion.setVisible(window as unknown as ShellWindow, false)
    vi.unstubAllEnvs()
    // Waits until the position is on disk, so that a late write doesn't collide with removing the
    // folder.
    await eventually(() => access(join(userData, "appConfig/desktop-companion-position.json")))
    await rm(userData, {recursive: true})
  },
)
