import type {Page} from "playwright-core"
import {afterAll, beforeAll, expect, it} from "vitest"
import {openPage} from "../../testing/browser"

let page: Page
beforeAll(async () => {
  page = await openPage("dev/menus/index.html")
  await page.waitForFunction(() => window.editor)
})
afterAll(() => page?.context().close())

const source = "# Title\n\n```mermaid\ngraph LR\na-->b\n```\n\n```js\nlet a\n```\n\n```latex\nx^2\n```\n"

it("exports diagrams and formulas as drawings, as far as they are switched on", async () => {
  const summary = () =>
    page.evaluate(async () => {
      const template = document.createElement("template")
      template.innerHTML = await window.editor.getHtml()
      const has = (selector: string) => template.content.querySelectorAll(selector).length
      return [has("h1"), has(".qz-export-diagram svg"), has(".qz-export-diagram .katex"), has("pre > code")]
    })
  await page.evaluate(source => window.editor.setContent(source), source)
  expect(await summary()).toEqual([1, 1, 1, 1])
  await page.evaluate(() =>
    window.editor.updatePreferences({syntaxOptions: {special: {items: {mermaid: false}}} as never}),
  )
  expect(await summary()).toEqual([1, 0, 1, 2])
  expect(await page.locator("body > .qz-cmeditor").count()).toBe(0)
})

it("takes drawings that move into place as they are in the end", async () => {
  const chart = {xAxis: {data: ["a"]}, yAxis: {}, series: [{type: "bar", data: [3]}]}
  const source = `\`\`\`mindmap\n# Root\n## One\n\`\`\`\n\n\`\`\`echarts\n${JSON.stringify(chart)}\n\`\`\`\n`
  const drawn = await page.evaluate(async source => {
    window.editor.updatePreferences({syntaxOptions: {}})
    window.editor.setContent(source)
    const template = document.createElement("template")
    template.innerHTML = await window.editor.getHtml()
    const has = (selector: string) => template.content.querySelectorAll(selector).length
    return [has(".markmap-node"), has('svg > g[transform*="scale"]'), has('path[fill]:not([fill="none"])')]
  }, source)
  expect(drawn).toEqual([2, 1, 1])
})

it("fails when the text changes meanwhile", async () => {
  const message = await page.evaluate(async source => {
    window.editor.updatePreferences({syntaxOptions: {}})
    window.editor.setContent(source)
    const html = window.editor.getHtml()
    window.editor.view.dispatch({changes: {from: 0, insert: "x"}})
    return html.catch(error => error.message)
  }, source)
  expect(message).toBe("Document changed during export")
})
