/*
 * Checks the heading outline and the minimap rows directly, then the analysis client together with
 * the real analyser. A played worker joins those two through fake timers, so bursts and failures
 * run in a fixed order.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from "vitest"
import {normalizeSyntaxOptions} from "../../../editor/markdown"
import type {OutlineNode} from "../../../packages/plugin-core"
import {type AnalysisRequest, type AnalysisResult, createAnalyser} from "./analyser"
import {DocumentAnalysisClient} from "./analysis-client"
import {readHeadingOutline} from "./heading-outline"
import {sampleMinimapRows} from "./minimap-rows"

describe("the outline", () => {
  const lines = (nodes: OutlineNode[]): string[] =>
    nodes.flatMap(({id, prefix, label, children}) => [
      `${id} ${prefix} ${label}`,
      ...lines(children).map(line => `  ${line}`),
    ])

  const syntax = normalizeSyntaxOptions()
  const outline = (text: string) => lines(readHeadingOutline(text, syntax))

  // Ids are offsets after the byte order mark is dropped and each line break counts as one: "# A"
  // and its break take 4, so B is at 4, then C at 10 and D at 15.
  it.each([
    ["\ufeff# A\r\n### B\r## C\n# D", ["0 1 A", "  4 1.1 B", "  10 1.2 C", "15 2 D"]],
    ["#tag\n    # code\n\n   # *my_case* [link](a.md) ##  ", ["17 1 *my_case* [link](a.md)"]],
    [
      "---\r\n# a\r\n---\r\n```sh\r\n# b\r\n```js\r\n```\r\n<!--\r\n# c\r\n-->\r\n$$\r\n# d\r\n$$\r\n# A",
      ["55 1 A"],
    ],
    ["- # A\n\n> # B\n\n## [C](c.md)", ["14 1 [C](c.md)"]],
    ["", []],
  ])("of %j", (text, expected) => expect(outline(text)).toEqual(expected))

  it("of a text that is read in pieces", () => {
    const filling = "text\n\n".repeat(150_000)
    // About 1.8 million characters, more than the piece of 1,048,576, so the fence is read whole
    // only after the piece has doubled.
    const code = `~~~\n${"# no\n\n".repeat(300_000)}~~~\n\n`
    const text = `${filling}---\n# A\n---\n${filling}${code}# B\n${filling}`
    expect(outline(text)).toEqual([`${filling.length + 4} 1 A`, `${text.indexOf("# B")} 2 B`])
  })
})

it("samples lines evenly, and tells code from headings", () => {
  const kinds = (text: string) => sampleMinimapRows(text, 100).map(({kind}) => kind[0])
  // Three backticks can't close a fence of four, nor can backticks close one of tildes.
  expect(kinds("````js\n# a\n```\n````\n# b\ntext\n~~~\n```\n~~~\nend").join("")).toBe("cccchtccct")
  const rows = sampleMinimapRows(Array.from({length: 1000}, (_, line) => `${line}`).join("\n"), 384)
  expect(rows.slice(0, 3).map(({text}) => text)).toEqual(["0", "3", "6"])
  expect(rows).toHaveLength(334)
  expect(sampleMinimapRows("", 0)).toEqual([{text: "", kind: "text"}])
})

describe("the worker", () => {
  /** A thread of its own, played by timers. */
  class PlayedWorker {
    static requests: AnalysisRequest[] = []
    onmessage?: (event: {data: AnalysisResult}) => void
    private readonly analyse = createAnalyser(data => this.onmessage?.({data}))

    postMessage(request: AnalysisRequest) {
      PlayedWorker.requests.push(request)
      setTimeout(() => this.analyse(request))
    }
    terminate() {
      this.onmessage = undefined
    }
  }

  const syntax = normalizeSyntaxOptions()
  const outlines: string[] = []
  const failures: string[] = []
  let client: DocumentAnalysisClient

  beforeEach(() => {
    vi.useFakeTimers()
    vi.stubGlobal("Worker", PlayedWorker)
    // The requests are static and outlive a test, so they are emptied here with the rest.
    outlines.length = failures.length = PlayedWorker.requests.length = 0
    client = new DocumentAnalysisClient(
      (path, {outline}) => outlines.push(`${path}: ${outline.map(({label}) => label)}`),
      ({message}) => failures.push(message),
    )
  })
  afterEach(() => {
    client.destroy()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  const insert = (at: number, text: string) => [[{from: at, to: at, insert: text}]]

  it("gets changes only, and answers once for a burst of them", async () => {
    client.update("a.md", "# A", syntax)
    client.update("a.md", "# AB", syntax, insert(3, "B"))
    client.update("a.md", "# ABC", syntax, insert(4, "C"))
    await vi.runAllTimersAsync()
    expect(outlines).toEqual(["a.md: ABC"])
    // The same path and string replay the kept result without a request.
    client.update("a.md", "# ABC", syntax)
    // Another path sends the whole text, even though changes are given.
    client.update("b.md", "# B", syntax, insert(2, "B"))
    await vi.runAllTimersAsync()
    expect(outlines).toEqual(["a.md: ABC", "a.md: ABC", "b.md: B"])
    expect(PlayedWorker.requests.map(request => "text" in request)).toEqual([true, false, false, true])
  })

  it("gets the whole text after changes that don't fit, and takes no others before", async () => {
    client.update("a.md", "# A", syntax)
    // Offset 9 lies beyond the 3 characters the worker has. It drops its text and reports version
    // 2, whereupon the client sends "# ABCD" whole as version 4. The failure of version 3 is older
    // than that and is ignored.
    client.update("a.md", "# ABC", syntax, insert(9, "C"))
    client.update("a.md", "# ABCD", syntax, insert(0, "D"))
    await vi.runAllTimersAsync()
    expect(outlines).toEqual(["a.md: ABCD"])
    expect(failures[0]).toBe("Error: Invalid document changes")
    // Fits only if the worker now holds the 6 characters of "# ABCD".
    client.update("a.md", "# ABCDE", syntax, insert(6, "E"))
    await vi.runAllTimersAsync()
    expect(outlines.at(-1)).toBe("a.md: ABCDE")
  })
})
