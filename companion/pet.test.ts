/*
 * Runs the pet's page in a browser while the test plays the desktop host. A fake bridge, put in
 * before the page's own scripts, records what the page sends and keeps the listeners it registers.
 * Tests push events through those listeners, then read the record or the page itself. The last
 * test does without the bridge and embeds the page in a frame instead. The page variable is
 * shared, and its whole context is closed after each test.
 */
import type {Page} from "playwright-core"
import {afterEach, expect, it} from "vitest"
import {agenda, drag, type PetPose, pose, showMainWindow} from "../packages/core/channels/pet"
import {openPage} from "../testing/browser"

let page: Page
afterEach(() => page.context().close())

/** The pet's page with the test as its host. */
async function openPet(options = {}) {
  page = await openPage("companion/index.html", options)
  // An init script takes effect from the next navigation on, so the page opened above is reloaded
  // at the end to start with the bridge in place.
  await page.addInitScript(() => {
    const listeners = new Map<string, (event: unknown, ...args: unknown[]) => void>()
    const sent: string[] = []
    const desktopBridge = {
      getParam: () => "en",
      invoke: async () => true,
      // Only the channel and the first argument are kept: a drag is recorded as its name and phase
      // without coordinates, and a notice without arguments as its bare name.
      send: (channel: string, phase = "") => sent.push(`${channel} ${phase}`.trim()),
      on: (channel: string, listener: () => void) => listeners.set(channel, listener),
    }
    const hear = (channel: string, ...args: unknown[]) => listeners.get(channel)!(undefined, ...args)
    Object.assign(globalThis, {desktopBridge, hear, sent})
    // A greeting may be over before the test could see it.
    const {animate} = Element.prototype
    // Animations with an id join the same record as the messages, so their order can be compared
    // too. Confetti has no id and leaves no entry.
    Element.prototype.animate = function (frames, options) {
      if (typeof options === "object" && options.id) sent.push(options.id)
      return animate.call(this, frames, options)
    }
  })
  await page.reload()
}

declare const hear: (channel: string, ...args: unknown[]) => void
declare const sent: string[]

const tell = (channel: {name: string}, ...args: unknown[]) =>
  page.evaluate(([name, args]) => hear(name, ...args), [channel.name, args] as const)
/** Gives the pet a pose and counts the confetti in the air. */
const take = (name: PetPose, replay = false) =>
  page.evaluate(
    ([channel, name, replay]) => {
      hear(channel, name, replay)
      return document.querySelectorAll("#confetti i").length
    },
    [pose.name, name, replay] as const,
  )

it("greets who clicks it, and goes with who carries it", async () => {
  await openPet()
  // Splicing empties the record, so each call returns just what came since the one before.
  const heard = () =>
    page.evaluate(() => sent.splice(0).filter(message => !message.startsWith("pet/outline")))
  const carry = async (distance: number) => {
    await page.mouse.move(80, 80)
    await page.mouse.down()
    await page.mouse.move(80 + distance, 80)
    await page.evaluate(() => new Promise(requestAnimationFrame))
    await page.mouse.up()
    return [...new Set(await heard())]
  }
  const [start, move, stop] = ["start", "move", "stop"].map(phase => `${drag.name} ${phase}`)
  // Four pixels count as carrying, and the click that follows greets nobody. Three pixels are
  // still a click, so a greeting comes and no move is sent.
  expect(await carry(4)).toEqual([start, move, stop])
  expect(await carry(3)).toEqual([start, stop, "greeting"])
  await page.mouse.dblclick(80, 80)
  expect(await heard()).toContain(showMainWindow.name)
})

it("opens its menu beside the pointer, in its window", async () => {
  await openPet()
  await page.setViewportSize({width: 168, height: 204})
  for (const y of [20, 80, 150]) {
    await page.mouse.click(80, y, {button: "right"})
    const {top, bottom} = await page.locator("#menu").evaluate(menu => menu.getBoundingClientRect())
    expect([top >= 0 && bottom <= 204, top > y || bottom < y], `at ${y}`).toEqual([true, true])
  }
})

it("throws confetti once for a joy, and less where movement is unwelcome", async () => {
  await openPet()
  expect(await take("happy")).toBe(12)
  await expect.poll(() => page.locator("#confetti i").count(), {timeout: 10_000}).toBe(0)
  // The pose is already happy, so nothing new is thrown unless a replay is asked for.
  expect(await take("happy")).toBe(0)
  expect(await take("happy", true)).toBe(12)
  expect(await take("idle")).toBe(0)

  await page.emulateMedia({reducedMotion: "reduce"})
  expect(await take("happy")).toBe(6)
})

it("shows tasks as they are written", async () => {
  await openPet()
  const title = "<img src=x onerror=alert(1)>"
  await tell(agenda, {state: "ready", todos: [{title, done: true}], reminders: []})
  expect(await page.locator("#items").textContent()).toBe(`Tasks${title}`)
  expect(await page.locator("#items .done").count()).toBe(1)
})

it("shows in another page the pose that this page asks for", async () => {
  page = await openPage("dev/hello/index.html")
  await page.evaluate(() => {
    const frame = document.createElement("iframe")
    frame.src = new URL("/companion/index.html", location.href).href
    document.body.replaceChildren(frame)
  })
  const pet = page.frameLocator("iframe").locator("#pet")
  // The page takes the button role in the same run of its script that adds its message listener,
  // so a message posted after this wait is heard.
  await pet.and(page.frameLocator("iframe").locator("[role=button]")).waitFor()
  await page.evaluate(() =>
    frames[0]!.postMessage({type: "folivant:companion-preview", pose: "thinking"}, "*"),
  )
  await expect.poll(() => pet.getAttribute("aria-label"), {timeout: 10_000}).toBe("Folivant's pet, thinking")
})
