/*
 * Drives the elements' demo page in a real browser through Playwright and checks keyboard, focus,
 * closing and looks from outside. Each test first calls the opening helper, which sets the shared
 * page that the other helpers read, and the hook below closes it afterwards. Many steps have no
 * expect: waitFor is the check, as it fails by timeout when the state isn't reached.
 */
import type {Page} from "playwright-core"
import {afterEach, expect, it} from "vitest"
import {openPage} from "../../testing/browser"

let page: Page
// Closing the whole context also closes a child window that a test has opened in it.
afterEach(() => page.context().close())

const open = async () => {
  page = await openPage("dev/elements/index.html")
  return page
}
/**
 * Each press is awaited before the next, so that the keys arrive in the order given.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/**
 * Without exact, Playwright would also accept names that merely contain the given one.
 */
const button = (name: string) => page.getByRole("button", {name, exact: true})
/**
 * Joins role and name with having the focus, and waits, since focus may move only after the page
 * has drawn again. The default for the window is evaluated at each call, so it is the current
 * test's page.
 */
const focused = (role: "button" | "menuitem" | "menuitemcheckbox", name: string, where = page) =>
  where.getByRole(role, {name}).and(where.locator(":focus")).waitFor()

it("leads through menus by keys, and gives the focus back before a choice takes effect", async () => {
  await open()
  await button("Menu").focus()
  await press("Enter")
  await focused("menuitem", "New window")
  // Down goes to the second entry, Right opens its submenu and lands on the first theme there. One
  // more Down then reaches the theme whose key the output must show.
  await press("ArrowDown", "ArrowRight")
  await focused("menuitemcheckbox", "GitHub Light")
  await press("ArrowDown", "Enter")
  await page.locator("output", {hasText: "github-dark"}).waitFor()
  await focused("button", "Menu")
})

it("moves a context menu to where the next right click is, and closes it with a click elsewhere", async () => {
  await open()
  const place = page.locator("output")
  await place.click({button: "right"})
  const menu = page.getByRole("menu")
  // The first click hits the middle of the output, the next one 4 pixels from its top left corner,
  // so a menu that follows the pointer must end up further left.
  const left = (await menu.boundingBox())!.x
  await place.click({button: "right", position: {x: 4, y: 4}})
  // Polled, because the menu is placed asynchronously and may have no box for a moment.
  await expect.poll(async () => (await menu.boundingBox())?.x).toBeLessThan(left)
  await page.getByRole("textbox", {name: "Words"}).click()
  await menu.waitFor({state: "detached"})
  // The click gave the focus to the text field, and closing the menu must not take it back.
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe("Words")
})

it("answers a question with Enter, but no key answers what comes unasked", async () => {
  await open()
  const dialog = page.locator("[role=dialog], [role=alertdialog]")
  await button("Question").click()
  await focused("button", "Save")
  await press("Enter")
  await dialog.waitFor({state: "detached"})
  await button("Alert").click()
  await dialog.waitFor()
  // Neither these keys nor a click in the window's corner may close the alert. Escape, further
  // down, still does.
  await press("Enter", "Space")
  await page.mouse.click(5, 5)
  expect(await dialog.isVisible()).toBe(true)
  await press("Escape")
  await dialog.waitFor({state: "detached"})
})

it("closes a dialog that only has text with the keyboard alone", async () => {
  await open()
  await button("Text alone").click()
  // There is no button to take the focus at first, so the text's own container must have it. Tab
  // then leads on to what Enter activates.
  await page.locator(".wb-dialog-body:focus").waitFor()
  await press("Tab", "Enter")
  await page.getByRole("dialog").waitFor({state: "detached"})
})

it("works in a child window, by keys too", async () => {
  await open()
  // The wait starts before the click, otherwise the new window could open before anyone listens.
  const [child] = await Promise.all([page.context().waitForEvent("page"), button("Child window").click()])
  await child.getByRole("button", {name: "Menu of the child"}).focus()
  await child.keyboard.press("Enter")
  await child.getByRole("menu").waitFor()
  // Home makes the start certain: the first entry, wherever the focus was. The choice made in the
  // child must show in the output of the page that opened it.
  for (const key of ["Home", "ArrowDown", "ArrowRight", "ArrowDown"]) await child.keyboard.press(key)
  await focused("menuitemcheckbox", "GitHub Light", child)
  for (const key of ["ArrowDown", "Enter"]) await child.keyboard.press(key)
  await page.locator("output", {hasText: "github-dark"}).waitFor()
})

it("lets no message stay whose time was over just as the window was left", async () => {
  await open()
  await button("Message").click()
  const message = page.locator(".wb-toast", {hasText: "Path copied"})
  await message.waitFor()
  // The loop blocks the page's only script thread for 3100 ms, just over the 3000 ms that messages
  // other than errors get by default. Both events are then sent in the same task, so their
  // listeners run before any overdue timer can.
  await page.evaluate(() => {
    for (const end = performance.now() + 3100; performance.now() < end; ); // busy: its time ends unnoticed
    dispatchEvent(new Event("blur"))
    dispatchEvent(new Event("focus"))
  })
  await message.waitFor({state: "detached"})
})

it("shows what is on and what is chosen in the few colours of a contrast theme too", async () => {
  await open()
  // Reduced motion asks the page to leave out transitions, which a screenshot could catch halfway.
  await page.emulateMedia({forcedColors: "active", reducedMotion: "reduce"})
  for (const control of [
    page.getByRole("switch").first(),
    page.getByRole("radio", {checked: false}).first(),
  ]) {
    // The handle pins this one element. The radio's locator asks for an unchecked one, so after
    // the click it would find a different button.
    const element = (await control.elementHandle())!
    const look = async () => (await element.screenshot()).toString("base64")
    const before = await look()
    await element.click()
    // Neither the pointer nor the focus tells it.
    await page.mouse.move(0, 0)
    await element.evaluate(element => (element as HTMLElement).blur())
    expect(await look()).not.toBe(before)
  }
})
