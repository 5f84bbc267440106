/*
 * Drives the editor of a browser page and checks what `getHtml` answers. Each test sets a text,
 * takes the export inside `page.evaluate` and compares plain counts, strings or booleans out
 * there. Functions given to `evaluate` run in the page and see no variables of the test, so the
 * source goes in as an argument.
 */
import {expect, it} from "vitest"
import {page, useMenusPage} from "../../testing/editor-page"

useMenusPage()

const source = "# Title\n\n```mermaid\ngraph LR\na-->b\n```\n\n```js\nlet a\n```\n\n```latex\nx^2\n```\n"

it("exports diagrams and formulas as drawings, as far as they are switched on", async () => {
  // Counts, in this order: headings, drawn diagrams, drawn formulas, and fences that stayed code.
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
  // The mermaid fence now stays code beside the js one: no diagram, and two code blocks instead of
  // one.
  expect(await summary()).toEqual([1, 0, 1, 2])
  // Drawings are made in a hidden element under `body`, which must be gone after each export.
  expect(await page.locator("body > .qz-cmeditor").count()).toBe(0)
})

it("makes a long document in pieces, which nobody notices", async () => {
  // The `div` stays open across blank lines, and the link is defined only below its use, so a
  // piece can't be rendered right without its surroundings.
  const part = `A *word*, a <b>tag</b> and [a link].

<div align="center">

- a
- b

<p>in it

</div>

| a | b |
| - | - |
| ${"long ".repeat(500)} | d |

[a link]: x.md

`
  const list = "1. an *item*\n   - below\n\n     > more\n".repeat(1000)
  const table = `\n| a | b |\n| - | - |\n${"| c | **d** |\n".repeat(2000)}\nend`
  const isSame = await page.evaluate(
    source => {
      const {editor} = window
      editor.setContent(source)
      // Goes through a template because the export is serialized from one too; the parser's own
      // string could differ in spelling alone.
      const whole = Object.assign(document.createElement("template"), {innerHTML: editor.parser.html(source)})
      return editor.getHtml().then(html => html === whole.innerHTML)
    },
    part.repeat(100) + list + table,
  )
  expect(isSame).toBe(true)
})

it("keeps the blanks that lines begin with", async () => {
  const source = "    far\n  in  \n\tand `a\n  b`\n\n- an\n    item\n\n> a\n>   quote"
  const lines = await page.evaluate(async source => {
    window.editor.setContent(source)
    const template = document.createElement("template")
    template.innerHTML = await window.editor.getHtml()
    return template.content.textContent!.split("\n").filter(line => line.trim())
  }, source)
  // Dots stand for no-break spaces. Blanks that belong to the markup don't count: four before
  // `item` less the list's indent of two leave two. Inside code, the line break and two blanks
  // stay three ordinary spaces.
  expect(lines.map(line => line.replaceAll("\u00a0", "."))).toEqual([
    "....far",
    "..in",
    "....and a   b",
    "an",
    "..item",
    "a",
    "..quote",
  ])
})

it("leads links to the headings to which the editor goes", async () => {
  const source = `[toc]

# Tasks

[1](#tasks) [2](#tasks-1) [3](#questions--answers) [[#Deep]] [4](#Plan#Tasks) [5](#nowhere) note[^1]

<h2 id="tasks">Tasks</h2>

# Questions & answers

# Plan

## Tasks

### Deep **\`er\`** $x$

# Deep

[^1]: A note`
  const found = await page.evaluate(async source => {
    window.editor.setContent(source)
    const template = document.createElement("template")
    template.innerHTML = await window.editor.getHtml()
    const all = (selector: string) => Array.from(template.content.querySelectorAll(selector))
    return {
      ids: all("h1, h2, h3").map(({id}) => id),
      contents: all(".qz-toc a").map(link => link.getAttribute("href")),
      links: all("p > a").map(link => link.getAttribute("href")),
    }
  }, source)
  // The HTML heading takes `tasks-1`, so the second Markdown "Tasks" becomes `tasks-2`, and the
  // link written as `#tasks-1` has to follow it there. The contents skip the HTML heading, and
  // `#nowhere` stays as written.
  expect(found).toEqual({
    ids: ["tasks", "tasks-1", "questions-answers", "plan", "tasks-2", "deep-er-x", "deep"],
    contents: ["#tasks", "#questions-answers", "#plan", "#tasks-2", "#deep-er-x", "#deep"],
    links: ["#tasks", "#tasks-2", "#questions-answers", "#deep", "#tasks-2", "#nowhere"],
  })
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
  // The two nodes are Root and One.
  expect(drawn).toEqual([2, 1, 1])
})

it("fails when the text changes meanwhile", async () => {
  const message = await page.evaluate(async source => {
    window.editor.updatePreferences({syntaxOptions: {}})
    window.editor.setContent(source)
    // Not awaited: the export has to be under way, already registered with the editor, when the
    // next line changes the text and aborts it.
    const html = window.editor.getHtml()
    window.editor.view.dispatch({changes: {from: 0, insert: "x"}})
    return html.catch(error => error.message)
  }, source)
  expect(message).toBe("Document changed during export")
})
