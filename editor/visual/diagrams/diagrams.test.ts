/*
 * Drives the editor in a real browser page and looks at what its diagrams become there. Drawing
 * goes through one helper, which opens a note of fences, polls until no body is empty and answers
 * node names or errors. The tests share one page: content and theme are put back after each,
 * whereas viewport and preferences stay as a test leaves them. The PlantUML tests check the
 * completed source first, then pictures from a server of their own.
 */
import {createServer, type ServerResponse} from "node:http"
import type {AddressInfo} from "node:net"
import type {Page} from "playwright-core"
import {afterEach, beforeAll, describe, expect, it, onTestFinished} from "vitest"
import {useVisualPage} from "../../../testing/visual-page"
import {diagrams} from "../../markdown/diagrams"
import {editorTexts} from "../../texts"
import {DEFAULT_DIAGRAM_PALETTE} from "./palette"
import {normalizePlantumlSource} from "./plantuml"

const editor = useVisualPage()
const {open} = editor
let page: Page
beforeAll(async () => {
  page = editor.page
  // Only what is near the window is drawn.
  await page.setViewportSize({width: 1000, height: 3000})
})
// The text first: its drawings would be made once more in the other colours, and take part in the next test.
afterEach(() =>
  page.evaluate(() => {
    visual.setContent("")
    visual.setTheme("github-light")
  }),
)

const fence = (language: string, source: string) => `\`\`\`${language}\n${source}\n\`\`\``

/** Opens diagrams and waits until none is in the making. Answers of each what it shows first, or its error. */
async function draw(...diagrams: string[]) {
  await open(`|a\n\n${diagrams.join("\n\n")}`)
  const results = () =>
    page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>(".qz-rendered-body:not(.qz-unfinished)")].map(body => {
        const error = body.querySelector(".qz-render-error")
        // An inline drawing answers svg in lower case, a picture IMG, as HTML elements name
        // themselves in capitals. The empty string means that neither is there yet, and keeps the
        // poll going.
        return error ? `error: ${error.textContent}` : (body.querySelector("svg, img")?.nodeName ?? "")
      }),
    )
  await expect.poll(results, {timeout: 30_000}).not.toContain("")
  return results()
}

it("draws each language of diagrams", async () => {
  const drawnHere = Object.entries(diagrams).filter(([name, {asks}]) => name !== "katex" && asks !== "server")
  const results = await draw(
    ...drawnHere.map(([language, {sample}]) => fence(language, sample)),
    fence("flowchart", "a=>start: A\nb=>end: B\na->b"),
    fence("flowchart", "c=>start: C\nd=>end: D\nc->d"),
  )
  expect(results).toEqual(results.map(() => "svg"))
  // Every flow chart has an arrowhead of its own.
  expect(await page.locator("marker path").count()).toBeGreaterThanOrEqual(2)
})

it("draws graphs in the page's colours, unless they bring some of their own", async () => {
  await page.evaluate(() => visual.setTheme("github-dark"))
  await draw(fence("graphviz", "digraph { a }"), fence("graphviz", "digraph { a [color=red] }"))
  // The first graph must take a light ink: a colour whose red begins with c to f has at least 192
  // of 255. The second names a colour itself, so its letters get no fill attribute.
  const inks = page.$$eval(".qz-rendered-body text", texts => texts.map(text => text.getAttribute("fill")))
  // Without an attribute it is black.
  expect(await inks).toEqual([expect.stringMatching(/^#[c-f]/), null])
})

it("keeps letters readable on shapes that were coloured for another page", async () => {
  await page.evaluate(() => visual.setTheme("github-dark"))
  // On a dark page the pale fill of A needs dark letters while B keeps light ones; the dark blue
  // of the graph needs light ones.
  await draw(
    fence("mermaid", "graph TD\n  A --> B\n  style A fill:#ffe"),
    fence("graphviz", 'digraph { a [style=filled fillcolor="#112"] }'),
  )
  const inks = page.$$eval(".qz-rendered-body svg", drawings =>
    drawings.map(drawing =>
      [...drawing.querySelectorAll("text, p, span")]
        .filter(({childNodes}) => childNodes[0]?.nodeType === Node.TEXT_NODE)
        .map(letters => {
          const {fill, color} = getComputedStyle(letters)
          const ink = letters instanceof SVGElement ? fill : color
          // Red alone decides. rgb() counts it to 255, other forms to 1: rgb(51, 51, 51) gives
          // 0.2, which is dark.
          const red = Number(/[\d.]+/.exec(ink)![0]) / (ink.startsWith("rgb") ? 255 : 1)
          return red > 0.5 ? "light" : "dark"
        }),
    ),
  )
  expect(await inks).toEqual([["dark", "light"], ["light"]])
})

it("draws in the page's colours what asks for a dark theme on a light page", async () => {
  const graph = "graph TD\n  A --> B"
  await draw(
    fence("mermaid", graph),
    fence("mermaid", `%%{init: {'theme': 'dark'}}%%\n${graph}`),
    fence("mermaid", `---\nconfig:\n  theme: forest\n---\n${graph}`),
  )
  const fills = await page.$$eval(".qz-rendered-body svg", drawings =>
    drawings.map(drawing => getComputedStyle(drawing.querySelector(".node rect")!).fill),
  )
  // A dark theme set by the source gives way to the page's colours, so both fills agree; forest is
  // a choice of its own and is kept.
  expect(fills[1]).toBe(fills[0])
  expect(fills[2]).not.toBe(fills[0])
})

it("goes on while a diagram is drawn that would take for ever, says so in its place, and draws the next one", async () => {
  const nodes = Array.from({length: 60}, (_, node) => node)
  // Joins each pair of the 60 nodes once, which makes 60 * 59 / 2 = 1770 edges, too many to lay
  // out within the time limit.
  const all = nodes.flatMap(node => nodes.slice(node + 1).map(other => `${node} -> ${other}`)).join(" ")
  const {drawing, timeout} = editorTexts(undefined).diagrams
  // Not awaited yet, since the status has to be seen while the first drawing is still going on.
  const drawn = draw(fence("graphviz", `digraph {${all}}`), fence("mermaid", "graph TD\n  A --> B"))
  await page.getByRole("status").getByText(drawing).first().waitFor()
  // The error is the one drawBesidePage throws at its limit of ten seconds; the second chart must
  // still come out within the 30 that draw polls for.
  expect(await drawn).toEqual([`error: ${timeout}`, "svg"])
})

it("leaves no line to where diagrams are drawn open behind them", async () => {
  const session = await page.context().newCDPSession(page)
  const countPorts = async () => {
    const objectGroup = "ports"
    // Ports that are merely waiting to be collected must not count.
    await session.send("HeapProfiler.collectGarbage")
    const expression = "MessagePort.prototype"
    const {result: prototype} = await session.send("Runtime.evaluate", {expression, objectGroup})
    const prototypeObjectId = prototype.objectId!
    const {objects} = await session.send("Runtime.queryObjects", {prototypeObjectId, objectGroup})
    // What is asked for is kept until then.
    await session.send("Runtime.releaseObjectGroup", {objectGroup})
    // The description is like Array(6), of which the number is taken.
    return Number(/\d+/.exec(objects.description!)![0])
  }
  // A first drawing opens the frame, so that what stays with it is part of the count before.
  await draw(fence("mermaid", "graph TD\n  A --> B"))
  const before = await countPorts()
  await draw(...["C", "D", "E"].map(node => fence("mermaid", `graph TD\n  A --> ${node}`)))
  await expect.poll(countPorts).toBeLessThanOrEqual(before)
  await session.detach()
})

it("draws the next one after a chart that can't be drawn", async () => {
  const days = "{calendar: {range: ['0001-01-01', '9999-12-31']}, series: []}"
  const results = await draw(fence("echarts", days), fence("mermaid", "graph TD\n  A --> B"))
  expect(results).toEqual([expect.stringContaining("error"), "svg"])
})

it("shows a long score as one", async () => {
  const lines = Array.from({length: 8}, () => "CDEF-|FEDC|")
  await draw(fence("abc", `X:1\nT:Title\nK:C\n${lines.join("\n")}\nW:words`))
  const score = await page.evaluate(() => {
    const [drawing] = document.querySelectorAll(".qz-rendered-body svg")
    const count = (name: string) => drawing!.querySelectorAll(`.abcjs-${name}`).length
    const tops = [...drawing!.querySelectorAll(".abcjs-staff")].map(
      staff => staff.getBoundingClientRect().top,
    )
    // Eight tops give seven distances. They are equal only if the lines follow one another evenly,
    // without a gap as between separate pages or scores.
    const steps = tops.slice(1).map((top, index) => Math.round(top - tops[index]!))
    return {
      titles: count("title"),
      ends: count("meta-bottom"),
      staves: tops.length,
      steps: new Set(steps).size,
    }
  })
  expect(score).toEqual({titles: 1, ends: 1, staves: 8, steps: 1})
})

it("follows the page when that becomes narrower", async () => {
  await draw(
    fence("echarts", "{xAxis: {data: ['a']}, yAxis: {}, series: [{type: 'bar', data: [1]}]}"),
    fence("mermaid", "graph LR\n  A --> B --> C --> D"),
  )
  await page.setViewportSize({width: 500, height: 3000})
  const widest = () =>
    page
      .locator(".qz-rendered-body > svg, .qz-rendered-body svg.mermaid")
      .evaluateAll(drawings => Math.max(...drawings.map(svg => svg.getBoundingClientRect().width)))
  await expect.poll(widest).toBeLessThan(500)
  // The page is shared and afterEach leaves the viewport alone, so the width has to come back for
  // the tests below.
  await page.setViewportSize({width: 1000, height: 3000})
})

it("comes back in the new theme's colours when something hid the page meanwhile", async () => {
  await draw(fence("mindmap", "# One\n## Two"), fence("flowchart", "a=>start: A\nb=>end: B\na->b"))
  const sizes = () =>
    page
      .locator(".qz-rendered-body svg > g, .qz-rendered-body svg > rect")
      .evaluateAll(parts => parts.map(part => Math.round(part.getBoundingClientRect().width)))
  const before = await sizes()
  // Two empty lists would be equal in the end, so there must be something to measure.
  expect(before.length).toBeGreaterThan(2)
  await page.evaluate(async () => {
    const host = document.querySelector<HTMLElement>("#editor")!
    // Nothing in a hidden element has a size, so a drawing made now and measured on the page would
    // come out wrong.
    host.hidden = true
    visual.setTheme("github-dark")
    // Gives work that waits for an idle moment five chances to run while the page is hidden, each
    // within 500 ms.
    for (let turn = 0; turn < 5; turn++)
      await new Promise(resolve => requestIdleCallback(resolve, {timeout: 500}))
    host.hidden = false
  })
  const ink = () => page.locator(".qz-rendered-body svg text").first().getAttribute("fill")
  // The light ink shows that the new drawing is there; only then do the sizes say something about
  // it.
  await expect.poll(ink).toMatch(/^#[c-f]/)
  expect(await sizes()).toEqual(before)
})

it("never draws letters too small to be read", async () => {
  // Steps A0 to A20 stand in one row, far wider than the page, so fitting them in would shrink the
  // letters.
  const steps = Array.from({length: 20}, (_, step) => `  A${step}[Step] --> A${step + 1}[Step]`)
  const names = Array.from({length: 20}, (_, step) => `a${step}`)
  const flow = [...names.map(name => `${name}=>operation: Step`), names.join("(right)->")]
  await draw(
    fence("mermaid", `graph LR\n${steps.join("\n")}`),
    fence("flowchart", flow.join("\n")),
    fence("graphviz", "digraph { a -> b }"),
  )
  const drawn = page.$$eval(".qz-rendered-body", bodies =>
    bodies.map(body => ({
      isScrolled: body.scrollWidth > body.clientWidth,
      isReadable: body.querySelector("p, text")!.getBoundingClientRect().height > 8,
    })),
  )
  expect(await drawn).toEqual([
    {isScrolled: true, isReadable: true},
    {isScrolled: true, isReadable: true},
    {isScrolled: false, isReadable: true},
  ])
})

it("tells what is wrong with a diagram, and draws the others", async () => {
  for (const [language, broken, whole] of [
    ["mermaid", "graph TD\n  A --> ((", "graph TD\n  A --> B"],
    ["graphviz", "digraph { a", "digraph { a -> b }"],
    ["echarts", "{series: alert()}", "{series: []}"],
  ] as const) {
    // The blank at the end makes the third source another text than the second, so two whole
    // diagrams follow the broken one.
    const [first, ...others] = await draw(
      fence(language, broken),
      fence(language, whole),
      fence(language, `${whole} `),
    )
    expect(first).toMatch(/^error: .{8}/)
    expect(others).toEqual(["svg", "svg"])
  }
  // What points at a letter of the source is written as that is.
  await draw(fence("mermaid", "graph TD\nA[Leaf --> B"))
  // One font for the message and the source below it keeps a pointer in the message under the
  // letter it means.
  const fonts = page.$$eval(".qz-render-error, .qz-render-error + pre", parts =>
    parts.map(part => getComputedStyle(part).fontFamily),
  )
  expect(new Set(await fonts).size).toBe(1)
  // The library has no words for this one.
  expect(await draw(fence("flowchart", "a=>start"))).toEqual([
    `error: ${editorTexts(undefined).diagrams.failed}`,
  ])
})

it("runs nothing that a diagram brings, and fetches nothing but pictures", async () => {
  const fetched: string[] = []
  page.on("request", request => {
    // The page's own files and data or blob addresses are expected; of the rest only pictures may
    // be loaded.
    const isOwn = request.url().includes("/assets/") || /^(?:data|blob):/.test(request.url())
    if (!isOwn && request.resourceType() !== "image") fetched.push(request.url())
  })
  // Each source below tries to run this; the mark on window tells whether one did.
  const run = "window.ran = true"
  const image = `<img src=x onerror='${run}'>`
  await draw(
    fence("mindmap", `# A ${image}\n- <script>${run}</script> $x$ \`code\`\n- [link](javascript:${run})`),
    fence(
      "echarts",
      JSON.stringify({
        title: {text: "Title", link: `javascript:${run}`},
        tooltip: {alwaysShowContent: true, formatter: image},
        toolbox: {feature: {dataView: {title: image, lang: [image, image, image]}}},
        series: [{type: "pie", data: [{value: 1, name: image}]}],
      }),
    ),
    fence("flowchart", `a=>start: Click$alert\nb=>end: Go:>javascript:${run}\na->b`),
    fence(
      "mermaid",
      `%%{init: {"securityLevel": "loose", "themeCSS": "@import url(//evil/a.css); * {cursor: url(//evil/b)}"}}%%\ngraph TD\n  A["${image}"] --> B\n  click A call alert()\n  click B "javascript:${run}"`,
    ),
    fence("graphviz", `digraph { a [URL="javascript:${run}"] }`),
  )
  // The event goes straight to the element, so links and shapes that are covered or out of sight
  // are clicked too.
  for (const target of await page.locator(".qz-rendered-body :is(a, text, path)").all())
    await target.dispatchEvent("click")
  await page.mouse.move(500, 800)
  expect(await page.evaluate(() => "ran" in window)).toBe(false)
  expect(fetched).toEqual([])
})

it("keeps the drawing while its source is edited, until there is a new one", async () => {
  await draw(fence("mermaid", "graph TD\n  A --> B"))
  await page.locator(".qz-rendered-body").dblclick()
  // From the closing fence at the end, one line up leads the caret into the source.
  await page.keyboard.press("Control+End")
  await editor.press("ArrowUp")
  await page.locator(".qz-diagram-widget").waitFor()
  expect(await page.locator(".qz-rendered-body svg").count()).toBeGreaterThan(0)
})

describe("PlantUML", () => {
  // Takes away the settings of colour, size and spacing that go with the palette, so that each
  // case lists only what it is about. Only lines that begin with skinparam match; the
  // BackgroundColor within a block below is gone because normalizePlantumlSource removed it.
  const normalize = (text: string) =>
    normalizePlantumlSource(text, false, DEFAULT_DIAGRAM_PALETTE)
      .split("\n")
      .filter(line => !/^skinparam \w*(?:Color|Size|Thickness|sep|Corner|Padding|shadowing)/.test(line))

  it.each([
    ["A -> B", ["@startuml", "A -> B", "@enduml"]],
    ["@startuml Flow\nA -> B", ["@startuml Flow", "A -> B", "@enduml"]],
    ["@startgantt\n[a] lasts 3 days", ["@startgantt", "[a] lasts 3 days", "@endgantt"]],
    ["!theme plain\nskinparam ArrowColor red", ["@startuml", "!theme plain", "@enduml"]],
    ["skinparam monochrome true", ["@startuml", "skinparam monochrome true", "@enduml"]],
    [
      "skinparam class {\n  BackgroundColor red\n  FontSize 9\n}",
      ["@startuml", "skinparam class {", "  FontSize 9", "}", "@enduml"],
    ],
    ["abstract class A", ["@startuml", "hide circle", "hide empty members", "abstract class A", "@enduml"]],
  ])("completes %j", (text, lines) => {
    expect(normalize(text)).toEqual(lines)
  })

  /** Starts a server whose answers a test gives, and has the editor ask it. */
  async function serve(answer: (response: ServerResponse) => void) {
    const server = createServer((_request, response) => answer(response))
    await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
    const stop = () => {
      // close alone waits for open connections, among them requests that a test left unanswered.
      server.closeAllConnections()
      server.close()
    }
    onTestFinished(stop)
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    await page.evaluate(plantumlServer => visual.updatePreferences({plantumlServer}), `${address}/`)
    return {address, stop}
  }

  const sendPicture = (response: ServerResponse) =>
    response
      .writeHead(200, {"content-type": "image/svg+xml"})
      .end('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')

  it("shows pictures with colours of their own on white, where the page is dark", async () => {
    await serve(sendPicture)
    // Only the second and the last count as coloured: #pink is a colour, while #add() and #name
    // use the sign for visibility. A Gantt chart gets white without naming one.
    const sources = ["A -> B", "A -> B #pink", "class A {\n#add()\n#name\n}", "@startgantt\n[a] lasts 3 days"]
    await page.evaluate(() => visual.setTheme("github-dark"))
    await draw(...sources.map(source => fence("plantuml", source)))
    const grounds = page.$$eval(".qz-rendered-body img", images =>
      images.map(image => getComputedStyle(image).backgroundColor === "rgb(255, 255, 255)"),
    )
    expect(await grounds).toEqual([false, true, false, true])
  })

  it("says that it waits, tries a picture twice, and then tells which server doesn't answer", async () => {
    // Answers are held back here, so that the test decides when and how each request ends.
    const requests: ServerResponse[] = []
    const {address, stop} = await serve(response => requests.push(response))
    const drawn = draw(fence("plantuml", "A -> B"))
    await page.getByRole("status").filter({hasText: "PlantUML"}).waitFor()
    await expect.poll(() => requests.length).toBe(1)
    requests[0]!.writeHead(503).end()
    await expect.poll(() => requests.length).toBe(2)
    sendPicture(requests[1]!)
    expect(await drawn).toEqual(["IMG"])
    stop()
    expect(await draw(fence("plantuml", "A -> C"))).toEqual([expect.stringContaining(address)])
    // The error already on the page has to change its language too.
    await page.evaluate(() => visual.updatePreferences({locale: "zh-CN"}))
    await page.getByText("图片加载失败").waitFor()
    // afterEach doesn't reset the locale, and it would reach other tests.
    await page.evaluate(() => visual.updatePreferences({locale: "en"}))
  })
})
