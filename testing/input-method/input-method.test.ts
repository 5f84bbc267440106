import {expect, it} from "vitest"
import {startInputMethod} from "./input-method"
import {startWorkbench} from "./workbench"

const words = {xiangjian: "相见", nihao: "你好", zhongguo: "中国", women: "我们", huiyi: "会议"}

/** To be run by hand, with INPUT_METHOD=1, where a real input method is installed. */
it.runIf(process.env.INPUT_METHOD)("writes Chinese as a real input method does", async () => {
  const method = await startInputMethod()
  const {environment} = method
  const files = {"end.md": "a\n", "code.md": "```\na\n```\n", "bold.md": "这是**重点**"}
  const workbench = await startWorkbench({isHeaded: true, environment, files})
  try {
    for (const [name, before] of Object.entries(files)) {
      await workbench.open(name)
      await workbench.text.click()
      await workbench.page.keyboard.press("Control+End")
      await method.turn(true)
      for (const pinyin of Object.keys(words)) {
        await method.type(pinyin)
        await method.press("space")
      }
      await workbench.page.keyboard.press("Control+s")
      const phrase = Object.values(words).join("")
      await expect.poll(() => workbench.read(name)).toBe(`${before.trimEnd()}\n\n${phrase}`)
    }
  } finally {
    await workbench.dispose()
    await method.stop()
  }
})
