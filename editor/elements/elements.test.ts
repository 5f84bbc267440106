/*
 * Tries the small elements in a loaded page: what is left of an icon's markup, how the suggestion
 * field filters and follows keys, how the table sizer reports a size, and where a tooltip lands.
 * Icons and the tooltip's anchor are made on the spot, while the other elements are looked up in
 * the page.
 */
import {beforeAll, expect, it} from "vitest"
import {page, useMenusPage} from "../../testing/editor-page"

useMenusPage()
// The returned promise is awaited in the page, so no test starts before it has settled.
beforeAll(() => page.evaluate(() => window.loading))

it("shows icons in one colour, in their box, and without anything that could do harm", async () => {
  const icons = await page.evaluate(async () => {
    const show = async (svg: string, keepColor = false) => {
      const icon = document.createElement("vk-svg")
      Object.assign(icon, {svg, keepColor})
      document.body.append(icon)
      // Lit renders later than the properties are set; before this the span wouldn't exist.
      await icon.updateComplete
      icon.remove()
      // Lit leaves comments as markers in what it renders, and they would spoil the comparison.
      return icon.renderRoot.querySelector("span")!.innerHTML.replace(/<!--.*?-->/g, "")
    }
    const drawing =
      '<svg width="9" height="9"><rect width="2" height="1" fill="red"/><path fill="none" d="M0 0"/></svg>'
    return [
      await show(drawing),
      await show(drawing, true),
      await show(
        '<svg onload="alert(1)"><script>alert(2)</script><style>body{display:none}</style><a href="https://example.com"><path d="M0 0"/></a></svg>',
      ),
    ]
  })
  // Only the root loses its width and height, the `rect` keeps its own. A fill of "none" stays
  // even when the colour is taken from the text, or the open path would become a filled shape. The
  // path inside the link outlasts the link.
  expect(icons).toEqual([
    '<svg fill="currentColor"><rect width="2" height="1"></rect><path fill="none" d="M0 0"></path></svg>',
    '<svg><rect width="2" height="1" fill="red"></rect><path fill="none" d="M0 0"></path></svg>',
    '<svg fill="currentColor"><path d="M0 0"></path></svg>',
  ])
})

it("suggests what begins with the typed text, and is led by keys", async () => {
  const field = page.locator("vk-suggest-input")
  await field.evaluate(element => {
    ;(element as HTMLElementTagNameMap["vk-suggest-input"]).options = ["alpha", "apricot", "beta"]
  })
  const input = field.locator("input")
  const offered = async (typed: string) => {
    await input.fill(typed)
    return field.locator(".item").allInnerTexts()
  }
  // "alpha" contains an "l" but doesn't begin with one.
  expect(await offered("l")).toEqual([])
  expect(await offered("al")).toEqual(["alpha"])
  expect(await offered("A")).toEqual(["alpha", "apricot"])
  // Two options are offered and the first is active, so going up wraps round to the last,
  // "apricot".
  await page.keyboard.press("ArrowUp")
  await page.keyboard.press("Enter")
  expect(await input.inputValue()).toBe("apricot")
  expect(await field.locator(".item").count()).toBe(0)
})

it("lets the user point at a table's size or type it", async () => {
  // Not awaited here: the promise resolves with the second "confirm", which the steps below bring
  // about.
  const sizes = page.evaluate(
    () =>
      new Promise(resolve => {
        const confirmed: unknown[] = []
        document.querySelector("vk-table-sizer")!.addEventListener("confirm", event => {
          confirmed.push((event as CustomEvent).detail)
          if (confirmed.length === 2) resolve(confirmed)
        })
      }),
  )
  const sizer = page.locator("vk-table-sizer")
  await sizer.getByRole("button", {name: "2 × 5", exact: true}).click()
  // Only the rows are typed. The 5 columns are still those of the cell clicked before.
  await sizer.getByLabel("Rows").fill("12")
  await sizer.getByRole("button", {name: "OK"}).click()
  expect(await sizes).toEqual([
    {row: 2, col: 5},
    {row: 12, col: 5},
  ])
})

it("keeps a tooltip in the window, above its anchor where there is no room below", async () => {
  const place = await page.evaluate(async () => {
    const tooltip = document.querySelector("vk-tooltip")!
    document.body.append(tooltip)
    const anchor = document.createElement("div")
    anchor.style.cssText = "position: fixed; bottom: 0; left: 0; width: 10px; height: 10px"
    document.body.append(anchor)
    await tooltip.attach(anchor)
    const {left, bottom} = tooltip.getBoundingClientRect()
    return {left, gap: anchor.getBoundingClientRect().top - bottom}
  })
  // The anchor touches the window's left edge, yet the tooltip keeps 4 pixels away from it. A
  // positive gap means that the tooltip's bottom is above the anchor's top.
  expect(place).toEqual({left: 4, gap: 6})
})
