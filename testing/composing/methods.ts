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
  /** Types a phrase as it is spelled, and chooses it. */
  compose(spelling: Spelling, random: Random): Promise<void>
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
      for (let length = 1 + random.below(2); length <= spelling.length; length += 1 + random.below(2)) {
        const caret = isAtStart ? 0 : length
        const text = spelling.slice(0, length)
        await input.send("Input.imeSetComposition", {text, selectionStart: caret, selectionEnd: caret})
        if (random.chance(0.3)) await page.evaluate(() => new Promise(requestAnimationFrame))
      }
      await input.send("Input.insertText", {text: phrases[spelling]})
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
    async compose(spelling) {
      await method.type(spelling)
      await method.press("space")
      // The keys go through another process.
      const isThere = (phrase: string) => {
        const {value, textContent} = document.activeElement as HTMLInputElement
        return !window.editor.isComposing && (value ?? textContent).includes(phrase)
      }
      await page.waitForFunction(isThere, phrases[spelling], {timeout: 10_000}).catch(() => {})
    },
    async close() {
      await browser.close()
      await method.stop()
    },
  }
}
