import type {CDPSession} from "playwright-core"
import {afterAll, beforeAll, expect, it} from "vitest"
import type {} from "../../editor/keyboard"
import {startWorkbench, type Workbench} from "../workbench"
import {startInputMethod} from "./method"
import {places, settings, written} from "./places"

const words = {
  xiangjian: "相见",
  nihao: "你好",
  zhongguo: "中国",
  women: "我们",
  huiyi: "会议",
  jintian: "今天",
  mingtian: "明天",
  gongzuo: "工作",
  shijian: "时间",
  wenti: "问题",
}

/** To be run by hand, with INPUT_METHOD=1, where a real input method is installed. */
it.runIf(process.env.INPUT_METHOD)(
  "writes Chinese as a real input method does",
  {timeout: 900_000},
  async () => {
    const method = await startInputMethod()
    const workbench = await startWorkbench({...settings, isHeaded: true, environment: method.environment})
    try {
      for (const [name, enter] of Object.entries(places)) {
        await enter(workbench)
        await method.turn(true)
        for (const pinyin of Object.keys(words)) {
          await method.type(pinyin)
          await method.press("space")
        }
        await expect.poll(() => written(workbench), {message: name}).toContain(Object.values(words).join(""))
      }
    } finally {
      await workbench.dispose()
      await method.stop()
    }
  },
)

let workbench: Workbench
let input: CDPSession

beforeAll(async () => {
  workbench = await startWorkbench(settings)
  input = await workbench.page.context().newCDPSession(workbench.page)
})
afterAll(() => workbench?.dispose())

/**
 * The browser begins anew when the node in which it composes leaves the page. Its protocol then sends the whole text
 * again, so that it arrives all the same; a real method has lost what was typed before.
 */
it.for(Object.entries(places))("composes without a break in %s", async ([, enter]) => {
  const {page} = workbench
  await enter(workbench)
  const composition = await page.evaluateHandle(() => {
    const count = {begun: 0}
    const begin = () => count.begun++
    addEventListener("compositionstart", begin, true)
    // An element that only takes typed text has events of its own.
    const {editContext} = document.activeElement as HTMLElement
    editContext?.addEventListener("compositionstart", begin)
    return count
  })
  for (const [index, text] of ["n", "ni", "ni h", "ni hao"].entries()) {
    const {length} = text
    await input.send("Input.imeSetComposition", {text, selectionStart: length, selectionEnd: length})
    await page.emulateMedia({colorScheme: index % 2 ? "light" : "dark"})
  }
  expect((await composition.jsonValue()).begun).toBe(1)
  await input.send("Input.insertText", {text: "你好"})
  await expect.poll(() => written(workbench)).toContain("你好")
})
