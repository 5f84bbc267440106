import {setTimeout as sleep} from "node:timers/promises"
import {chromium, type Page} from "playwright-core"
import {inject} from "vitest"
import {findBrowser} from "../../scripts/prepare.mjs"
import {openPage} from "../browser"
import {startInputMethod} from "../input-method/method"
import type {Random} from "../random"

/** What is typed, and what becomes of it. */
export const phrases = {nihao: "你好", women: "我们", shijian: "时间", wenti: "问题", huiyi: "会议"}
export type Spelling = keyof typeof phrases

/** A page with an editor, and a way to compose in it. */
export interface Method {
  page: Page
  /** Types a phrase as it is spelled, and chooses it or gives it up. Answers what is to stand there. */
  compose(spelling: Spelling, random: Random): Promise<string>
  close(): Promise<void>
}

const address = "dev/typing/index.html"

/** Composes by the browser's protocol, in steps and with a caret that differ from phrase to phrase. */
export async function protocolMethod(): Promise<Method> {
  const page = await openPage(address)
  const input = await page.context().newCDPSession(page)
  return {
    page,
    async compose(spelling, random) {
      const isAtStart = random.chance(0.15)
      const spell = async (length: number) => {
        const caret = isAtStart ? 0 : length
        const text = spelling.slice(0, length)
        await input.send("Input.imeSetComposition", {text, selectionStart: caret, selectionEnd: caret})
        if (random.chance(0.3)) await page.evaluate(() => new Promise(requestAnimationFrame))
      }
      for (let length = 1 + random.below(2); length <= spelling.length; length += 1 + random.below(2))
        await spell(length)
      if (random.chance(0.2)) await spell(1)
      const phrase = random.chance(0.9) ? phrases[spelling] : ""
      if (phrase) await input.send("Input.insertText", {text: phrase})
      else await spell(0)
      return phrase
    },
    close: () => page.context().close(),
  }
}

/** Composes with a real input method, in a window that has the keyboard. */
export async function realMethod(): Promise<Method> {
  const method = await startInputMethod()
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    headless: false,
    env: {...process.env, ...method.environment} as Record<string, string>,
    args: ["--gtk-version=3"],
  })
  const page = await browser.newPage({viewport: null})
  await page.goto(inject("pageServer") + address, {timeout: 0})
  await page.waitForFunction(() => window.editor)
  await page.evaluate(() => window.editor.focus())
  // The window may be there before it has the keyboard.
  let hasKeyboard = false
  const firstKey = page.evaluate(
    () => new Promise(resolve => addEventListener("keydown", () => resolve(1), {once: true})),
  )
  const heard = firstKey.then(() => {
    hasKeyboard = true
  })
  while (!hasKeyboard) await Promise.race([heard, method.press("Escape").then(() => sleep(200))])
  await method.turn(true)
  return {
    page,
    async compose(spelling, random) {
      await method.type(spelling)
      if (random.chance(0.2)) {
        await method.type("x")
        await method.press("BackSpace")
      }
      if (random.chance(0.2)) await method.press("Left", "Right")
      const [end, text] = random.pick([
        ...Array<[string, string]>(4).fill(["space", phrases[spelling]]),
        ["1", phrases[spelling]],
        ["Return", spelling],
        ["Escape", ""],
        ["off", spelling],
      ] as const)
      if (end !== "off") await method.press(end)
      else {
        await method.turn(false)
        await method.turn(true)
      }
      // The keys go through another process.
      const isThere = (text: string) => {
        const {value, textContent} = document.activeElement as HTMLInputElement
        return !window.editor.isComposing && (value ?? textContent).includes(text)
      }
      await page.waitForFunction(isThere, text, {timeout: 10_000}).catch(() => {})
      return text
    },
    async close() {
      await browser.close()
      await method.stop()
    },
  }
}
