import type {Page} from "playwright-core"
import {beforeAll, describe, expect, it} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage()
const {open, press, settle, text} = editor
let page: Page
beforeAll(() => {
  page = editor.page
})

/** The formulas in the page; behind a "<" those that stand below their source. */
const formulas = () =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>(".qz-rendered-block")].map(
      block =>
        (block.dataset.renderEditing === "true" ? "<" : "") + block.querySelector("annotation")!.textContent,
    ),
  )

/** The formula that has the focus. */
const focused = () => page.evaluate(() => document.activeElement!.querySelector("annotation")?.textContent)

const formula = (source: string) => `$$\n${source}\n$$`

it("draws formulas, but for empty ones", async () => {
  await open(`|a\n\n${formula("b")}\n\n\`\`\`latex\n\\sqrt c\n\`\`\`\n\n$$ d $$\n\n${formula("")}`)
  expect(await formulas()).toEqual(["b", "\\sqrt c", "d"])
})

describe("a formula", () => {
  it("shows its source above it while the caret is in it", async () => {
    await open(`a|\n\n${formula("b")}\n\nc`)
    await page.locator(".qz-rendered-body").dblclick()
    await settle()
    expect(await text()).toBe(`a\n\n${formula("|b")}\n\nc`)
    expect(await formulas()).toEqual(["<b"])
    await page.keyboard.type("2")
    await expect.poll(formulas).toEqual(["<2b"])
    await press("ArrowDown")
    expect(await formulas()).toEqual(["2b"])
    await press("Control+z")
    expect(await formulas()).toEqual(["<b"])
    expect(await text()).toBe(`a\n\n${formula("|b")}\n\nc`)
  })

  it("lets the caret through in its column", async () => {
    const marked = `# Some text\n\nsome te|xt\n\n${formula("a")}\n\n$$ b $$\n\nother text`
    await open(marked)
    await press("ArrowDown")
    expect(await focused()).toBe("a")
    await press("ArrowDown", "ArrowDown")
    expect(await text()).toMatch(/other t?\|?e?\|?xt$/)
    await press("ArrowUp", "ArrowUp", "ArrowUp")
    expect(await text()).toBe(marked)
  })

  it("is stepped over from the end of a line to the start of the next", async () => {
    await open(`a|\n\n${formula("b")}\n\nc`)
    await press("ArrowRight")
    expect(await focused()).toBe("b")
    await press("ArrowRight")
    expect(await text()).toBe(`a\n\n${formula("b")}\n\n|c`)
    await press("ArrowLeft", "ArrowLeft")
    expect(await text()).toBe(`a|\n\n${formula("b")}\n\nc`)
  })

  it("goes with Delete and comes back with undo", async () => {
    await open(`a|\n\n${formula("b")}\n\nc`)
    await press("ArrowDown", "Delete")
    expect(await text()).toBe("a|\n\n\n\nc")
    await press("Control+z", "ArrowDown", "Control+y")
    expect(await text()).toBe("a|\n\n\n\nc")
  })

  it("at the top keeps the focus when there is nothing above", async () => {
    await open(`${formula("a")}\n\nb|`)
    await press("ArrowUp", "ArrowUp")
    expect(await focused()).toBe("a")
  })
})

const note = Array.from({length: 30}, (_, number) => `word ${number}\n\n${formula(`x_{${number}}`)}`).join(
  "\n\n",
)

it("keeps drawings when the text around them or the settings change", async () => {
  await open(`|a\n\n${note}`)
  const drawings = await page.locator(".qz-rendered-body").elementHandles()
  await page.keyboard.type("b ")
  await page.evaluate(() => visual.updatePreferences({codeLineNumber: false}))
  await settle()
  for (const drawing of drawings) expect(await drawing.evaluate(element => element.isConnected)).toBe(true)
})

it("holds the text under the pointer when a block above it grows", async () => {
  await open(`|a\n\n${note}`)
  await page.mouse.move(400, 400)
  await page.mouse.wheel(0, 100)
  await expect.poll(() => page.evaluate(() => visual.view.scrollDOM.scrollTop)).toBe(100)
  const moved = await page.evaluate(async () => {
    const word = document.elementFromPoint(400, 400)!.closest(".cm-line, .qz-block-widget")!
    const top = word.getBoundingClientRect().top
    const blocks = [...document.querySelectorAll<HTMLElement>(".qz-block-widget")]
    // One is above the window's edge in part, one in the window.
    for (const block of blocks.slice(0, 3)) block.style.height = "200px"
    await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    return word.getBoundingClientRect().top - top
  })
  expect(Math.abs(moved)).toBeLessThanOrEqual(1)
})
