/*
 * Opens one document holding a block for each diagram source, under a light and a dark theme, and
 * checks on painted pixels that the letters stand out. Two screenshots are compared: one as
 * rendered, one after the letters were made transparent in place, which leaves only what lies
 * behind them. The text rectangles gathered while hiding tell where to compare. They are window
 * coordinates used as bitmap pixels, so nothing may scroll or move between the steps.
 */
import type {Page} from "playwright-core"
import {beforeAll, expect, it} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"

const editor = useVisualPage()
let page: Page
beforeAll(async () => {
  page = editor.page
  // A screenshot shows only the viewport, so it has to be tall enough for all diagrams at once.
  // Text further down would have no pixels to compare.
  await page.setViewportSize({width: 640, height: 5500})
})

/** Diagrams whose letters stand on shapes of many colours, some of them the source's own. */
const diagrams = [
  ["mermaid", "flowchart LR\n  A -->|b| C\n  style A fill:#ffe\n  style C fill:#112"],
  [
    "mermaid",
    "sequenceDiagram\n  box Aqua G\n  participant A\n  end\n  A->>B: hello you\n  rect rgb(0,60,0)\n  B->>A: hi\n  end",
  ],
  ["mermaid", "quadrantChart\n  quadrant-1 Q\n  Campaign: [0.5, 0.6] radius: 12"],
  ["mermaid", 'pie\n  "A": 5\n  "B": 4\n  "C": 3'],
  ["mermaid", 'gitGraph\n  commit id: "one" tag: "v1"\n  branch b\n  commit'],
  ["mermaid", 'railroad\n  a = sequence(terminal("t"), nonterminal("n"), special("s")) ;'],
  ["mermaid", 'cynefin\n  complex "Probe"\n  clear "Act"\n  complex --> clear: "Found"'],
  ["mermaid", "eventmodeling\n  tf 01 ui Page\n  tf 02 cmd Add\n  tf 03 evt Added"],
  ["mermaid", 'C4Context\n  Person(a, "Anna")\n  System(s, "Shop")\n  Rel(a, s, "Buys")'],
  ["mermaid", 'json\n  {"name": "Ada", "born": 1815, "pet": null}'],
  ["graphviz", 'digraph { a [style=filled fillcolor="#112"]; a -> b [label=l] }'],
  ["flowchart", "a=>start: Start\nb=>condition: Yes?\nc=>end: End\na->b(yes)->c"],
  ["mindmap", "# Map\n- [link](a.md)\n- `code` ==mark=="],
  ["abc", "X:1\nT:Title\nC:Composer\nK:C\nCDEF|\nw:la la"],
  [
    "echarts",
    "{animation: false, series: [{type: 'funnel', label: {position: 'inside'}, data: [{value: 9, name: 'Show'}, {value: 5, name: 'Buy'}]}]}",
  ],
  ["katex", "\\color{blue} a = \\textcolor{black}{b} + \\colorbox{aqua}{c}"],
] as const

interface Letters {
  text: string
  left: number
  top: number
  width: number
  height: number
}

/** Makes all letters of the diagrams invisible, and tells where they were. */
const hideLetters = () =>
  page.evaluate(() => {
    const letters: Letters[] = []
    for (const body of document.querySelectorAll(".qz-rendered-body")) {
      const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT)
      const parents = new Set<HTMLElement | SVGElement>()
      while (walker.nextNode()) {
        const node = walker.currentNode
        const parent = node.parentElement!
        // Skips text without a letter, digit or underscore, and text inside elements that paint
        // none of it, whose rectangles would show no difference and count as unreadable.
        if (!/\w/.test(node.nodeValue!) || parent.closest("style, title, desc, .katex-mathml")) continue
        // A range measures the text itself, where the parent's box may be much larger and take in
        // other drawings.
        const range = document.createRange()
        range.selectNode(node)
        const {left, top, width, height} = range.getBoundingClientRect()
        letters.push({text: node.nodeValue!, left, top, width, height})
        parents.add(parent)
      }
      // Hiding waits until the body's texts are measured. Transparent paint keeps the layout, and
      // strokes go too, since an outline around letters would otherwise stay in the second
      // picture.
      for (const {style} of parents)
        for (const property of ["fill", "color", "stroke", "-webkit-text-stroke-color"])
          style.setProperty(property, "transparent", "important")
    }
    return letters
  })

/** How far the letters stand out in a picture from what is behind them, which another one shows. */
const measureContrasts = (pictures: Buffer[], letters: Letters[]) =>
  page.evaluate(
    async ([letters, ...addresses]) => {
      const [shown, hidden] = await Promise.all(
        addresses.map(async address => {
          const bitmap = await createImageBitmap(await (await fetch(address)).blob())
          const canvas = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!
          canvas.drawImage(bitmap, 0, 0)
          return canvas
        }),
      )
      const luminance = (pixels: ImageData, index: number) => {
        const [red, green, blue] = [0, 1, 2].map(channel => (pixels.data[index + channel]! / 255) ** 2.2)
        // The 0.05 is already part of the value, so dividing two of them gives a contrast ratio:
        // white on black is 1.05 / 0.05 = 21.
        return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue! + 0.05
      }
      return letters.map(({text, left, top, width, height}) => {
        // The extra pixel makes up for rounding the start down: left 10.9 and width 5 end at 15.9,
        // but 10 + 5 would stop at 15. It also keeps an empty rectangle from asking for zero
        // pixels, which getImageData refuses.
        const place = [
          Math.floor(left),
          Math.floor(top),
          Math.ceil(width) + 1,
          Math.ceil(height) + 1,
        ] as const
        const [over, under] = [shown!, hidden!].map(canvas => canvas.getImageData(...place))
        // Text that leaves no trace in the picture keeps 1, and so fails the test.
        let contrast = 1
        for (let index = 0; index < over!.data.length; index += 4) {
          if (over!.data[index] === under!.data[index] && over!.data[index + 1] === under!.data[index + 1])
            continue
          const [a, b] = [luminance(over!, index), luminance(under!, index)]
          // The strongest pixel counts, because smoothed edges are mixed with the ground. Taking
          // both quotients covers light letters on dark as well as dark on light.
          contrast = Math.max(contrast, a / b, b / a)
        }
        return {text, contrast}
      })
    },
    [letters, ...pictures.map(picture => `data:image/png;base64,${picture.toString("base64")}`)] as const,
  )

it.each([
  ["light", "#d5eedd", "#123524", "#b3005e"],
  ["dark", "#3a2013", "#ffd9a0", "#ff5d3a"],
])("draws letters that can be read in a plugin's %s theme", async (mode, background, color, accent) => {
  const name = `${mode}-plugin`
  const variables = `--qz-color-scheme: ${mode}; --qz-document-background: ${background}; --qz-document-color: ${color}; --qz-link-color: ${accent}`
  await page.addStyleTag({
    content: `[data-theme="${name}"], [data-document-theme="${name}"] { ${variables} }`,
  })
  await page.evaluate(
    ([name, mode]) => {
      document.documentElement.className = mode
      document.documentElement.dataset.theme = name
      visual.setTheme(name)
    },
    [name, mode] as const,
  )
  await editor.open(
    `|a\n\n${diagrams.map(([language, source]) => `\`\`\`${language}\n${source}\n\`\`\``).join("\n\n")}`,
  )
  const ready = page.locator(".qz-rendered-body:not(.qz-unfinished)[data-qz-render-state=ready]")
  // A diagram that never becomes ready keeps the count too low, and the test fails here after 30
  // seconds.
  await expect.poll(() => ready.count(), {timeout: 30_000}).toBe(diagrams.length)
  // Has to come before the letters are hidden, as that isn't undone.
  const shown = await page.screenshot()
  const letters = await hideLetters()
  const contrasts = await measureContrasts([shown, await page.screenshot()], letters)
  // Without this, an empty list of letters would pass the next check.
  expect(contrasts.length).toBeGreaterThan(60)
  expect(contrasts.filter(({contrast}) => contrast < 3)).toEqual([])
})
