/*
 * Drives the preview page in a real browser, first alone and then in a frame that takes its themes
 * by message. Both tests share one page: the second adds the frame to it and takes the frame's
 * path from its address.
 */
import type {Page} from "playwright-core"
import {afterAll, beforeAll, expect, it} from "vitest"
import {openPage} from "../../testing/browser"
import type {PreviewTheme} from "../themes/preview-messages"

/**
 * The stylesheet is in the address itself, so no file is needed, and its colour tells which theme
 * is in force.
 */
const style = (id: string, color: string) =>
  `data:text/css,[data-theme=${id}],[data-document-theme=${id}]{--qz-document-background:${color}}`

let page: Page
beforeAll(async () => {
  page = await openPage("app/theme-preview-generator.html?theme=github-dark")
})
afterAll(() => page?.context().close())

it("shows by itself what its address names", async () => {
  await page.waitForSelector("body[data-ready=true]")
  expect(await page.locator(".qz-cmeditor").getAttribute("data-document-theme")).toBe("github-dark")
  // The address names no mode, so the class follows from "dark" in the theme's name.
  expect(await page.locator("html").getAttribute("class")).toBe("dark")
  await page.getByText("The Tide Keeper's Notebook").first().waitFor()
})

it("shows the newest theme that it is asked for, whatever became of those before", async () => {
  // `midnight` starts to load. `newer` is refused at once for its API, so its error is heard
  // first, and `broken` takes the waiting place of `passed over`, which is never mentioned.
  const atOnce: PreviewTheme[] = [
    {theme: "midnight", mode: "dark", cssUrl: style("midnight", "navy"), apiVersion: 1},
    {theme: "passed over", mode: "dark", cssUrl: style("passed", "red"), apiVersion: 1},
    {theme: "newer", cssUrl: style("newer", "red"), apiVersion: 2},
    {theme: "broken", cssUrl: "missing.css", apiVersion: 1},
  ]
  const afterwards = {theme: "paper", mode: "light", cssUrl: style("paper", "ivory"), apiVersion: 1}
  // This function runs in the browser and can't see the test's variables, so the themes are passed
  // in as arguments.
  const messages = await page.evaluate(
    async ([atOnce, afterwards]) => {
      const frame = document.createElement("iframe")
      frame.src = `${location.pathname}?embed=1`
      const prefix = "folivant-theme-preview:"
      const show = (theme: object) =>
        frame.contentWindow!.postMessage({...theme, type: `${prefix}set-theme`}, "*")
      const heard: string[] = []
      const ended = new Promise<void>(resolve =>
        addEventListener("message", ({source, data: {type, theme, message}}) => {
          if (source !== frame.contentWindow) return
          heard.push([type.replace(prefix, ""), theme, message].filter(Boolean).join(" "))
          if (type === `${prefix}mounted`) atOnce.forEach(show)
          // Sent after the failure was reported, to show that a broken theme doesn't stop later
          // ones.
          if (theme === "broken") show(afterwards)
          if (theme === "paper") resolve()
        }),
      )
      document.body.append(frame)
      await ended
      return heard
    },
    [atOnce, afterwards] as const,
  )
  expect(messages).toEqual([
    "mounted",
    "error newer Unsupported document-style API",
    "applied midnight",
    "error broken Could not load theme stylesheet: broken",
    "applied paper",
  ])

  const frame = page.frames().at(-1)!
  const look = await frame.evaluate(() => ({
    background: getComputedStyle(document.querySelector(".qz-cmeditor")!).backgroundColor,
    links: document.querySelectorAll("link[data-folivant-theme-id]").length,
    mode: document.documentElement.className,
  }))
  // Ivory is `rgb(255, 255, 240)`. One link means that the one of `midnight` went away and
  // `broken` left none behind.
  expect(look).toEqual({background: "rgb(255, 255, 240)", links: 1, mode: "light"})
})
