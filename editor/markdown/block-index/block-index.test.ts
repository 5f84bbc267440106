/*
 * Checks that the Markdown index finds the right blocks, survives being sent as differences, and
 * stays current while a worker computes it. The first two parts call the functions directly. The
 * background tests run on a fake clock with a worker in the same thread, so that pauses, answers
 * and idle time pass exactly as told. There an edit reaches the index before the state moves on,
 * `get` asks for the new document, and advancing the clock lets the messages travel.
 */
import {EditorState, type Text} from "@codemirror/state"
import {afterEach, beforeEach, describe, expect, it, vi} from "vitest"
import {normalizeSyntaxOptions, type SyntaxOptions} from "../syntax-options"
import {computeMarkdownIndex, MarkdownBlockIndex, type MarkdownIndex} from "."
import {createIndexer, type IndexReply, type IndexRequest, type TextPart} from "./messages"
import {packIndex, unpackIndex} from "./packing"

const options = normalizeSyntaxOptions()
const without = (...items: string[]): SyntaxOptions =>
  normalizeSyntaxOptions({extended: {items: Object.fromEntries(items.map(item => [item, false]))}})

describe("the index of a text", () => {
  // Pairs each block's type with its source. Image blocks that begin with `![[` are left out, so
  // an embed on its own line is expected just as a paragraph.
  const types = (text: string, syntax = options) =>
    computeMarkdownIndex(text, syntax)
      .blocks.filter(({type, from}) => type !== "image" || !text.startsWith("![[", from))
      .map(({type, from, to}) => [type, text.slice(from, to)])

  // Ordinary paragraphs yield no block: `[a](b)` alone is listed, `[a](b) c` isn't. Nor is the
  // image inside the fence listed by itself.
  it.each([
    [
      "# One\n\ntext\n\n```js\na\n```",
      [
        ["heading", "# One"],
        ["fence", "```js\na\n```"],
      ],
    ],
    [
      "---\na: 1\n---\n\n$$\nx\n$$",
      [
        ["front_matter", "---\na: 1\n---"],
        ["math", "$$\nx\n$$"],
      ],
    ],
    ["[TOC]\n\n[toc] and more", [["paragraph", "[TOC]"]]],
    [
      "[a](b)\n\n[a](b) c\n\n[a](b) [c](d)\n\n[a](b)\ntext",
      [
        ["paragraph", "[a](b)"],
        ["paragraph", "[a](b) [c](d)"],
      ],
    ],
    ["![[a.pdf]]\n\n![[a]] b", [["paragraph", "![[a.pdf]]"]]],
    [
      "a ![b\nc](d) ![e](f)\n\n```\n![g](h)\n```",
      [
        ["multiline_image", "![b\nc](d)"],
        ["image", "![e](f)"],
        ["fence", "```\n![g](h)\n```"],
      ],
    ],
  ])("of %j", (text, blocks) => expect(types(text)).toEqual(blocks))

  it("follows the syntax options", () => {
    expect(types("![[a.pdf]]\n\n$$\nx\n$$", without("wiki_links", "math"))).toEqual([])
  })

  it("holds headings, fence languages, footnotes and references", () => {
    const {blocks, footnotes, references} = computeMarkdownIndex(
      "## A *b*\n\n```JS x\nc\n```\n\nd[^n]\n\n[^n]: note\n\n[r]: url",
      options,
    )
    expect(blocks).toMatchObject([
      {type: "heading", level: 2, heading: "A *b*"},
      {type: "fence", language: "js", content: "c\n"},
    ])
    expect(footnotes).toMatchObject([{label: "n", number: 1, content: "note"}])
    expect(Object.values(references)).toMatchObject([{href: "url"}])
  })
})

it("tells another thread only what has changed", () => {
  const sections = ["# A\n\n", "text\n\n", "```js\nx\n```\n\n", "# A\n\n", "![i](j)\n\n", "## B\n\n"]
  let before: MarkdownIndex | undefined
  for (let step = 0; step < 60; step++) {
    // The shift makes some places change more rarely than others, so that neighbouring steps share
    // much. Step 0 repeats the first section twelve times; step 1 differs only at place 5 (5 % 6 =
    // 5) and place 10 (10 % 6 = 4).
    const text = Array.from({length: 12}, (_, place) => sections[(place * (step >> (place % 5))) % 6]).join(
      "",
    )
    const index = computeMarkdownIndex(text, options)
    const packed = packIndex(index, before)
    const unpacked = unpackIndex(structuredClone(packed), before)
    expect(unpacked).toEqual(index)
    // Packed against an equal index, nothing is left to tell.
    expect(packIndex(index, unpacked).numbers).toHaveLength(0)
    before = unpacked
  }
})

/** A worker in this thread, joined by copies of the messages as a real one is. */
class LocalWorker {
  /**
   * Shared by all instances, because the index creates its workers itself. It has to be emptied
   * before each test.
   */
  static requests: (IndexRequest | TextPart)[] = []
  static failing = false
  onmessage?: (event: {data: IndexReply}) => void
  onerror?: (event: {message: string; preventDefault(): void}) => void
  private readonly answer = createIndexer()
  private readonly messages: unknown[] = []

  postMessage(message: IndexRequest | TextPart) {
    LocalWorker.requests.push(message)
    this.messages.push(structuredClone(message))
    // All messages wait equally long, so each timer takes the oldest one. The delay leaves room
    // for an edit while a request is under way.
    setTimeout(() => {
      if (LocalWorker.failing) return this.onerror?.({message: "out of memory", preventDefault() {}})
      const reply = this.answer(this.messages.shift() as IndexRequest)
      if (reply) this.onmessage?.({data: structuredClone(reply)})
    }, 10)
  }

  /**
   * Timers already set still run, but their answers reach nobody.
   */
  terminate() {
    this.onmessage = this.onerror = undefined
  }
}

describe("indexing in the background", () => {
  // 40,011 characters, above the threshold of 32,768 and well below the length at which a text is
  // sent in parts.
  const long = `# Title\n\n${"text ".repeat(8000)}\n\n`
  let state: EditorState
  let index: MarkdownBlockIndex
  const onChange = vi.fn()
  const onError = vi.fn()
  const isSeen = vi.fn()
  const get = (doc: Text = state.doc) => index.get(doc, options)

  beforeEach(() => {
    vi.useFakeTimers()
    vi.stubGlobal("Worker", LocalWorker)
    LocalWorker.requests = []
    LocalWorker.failing = false
    isSeen.mockReturnValue(true)
    index = new MarkdownBlockIndex(onChange, onError, isSeen)
    state = EditorState.create({doc: long})
  })
  afterEach(() => {
    index.destroy()
    vi.useRealTimers()
    vi.unstubAllGlobals()
    vi.clearAllMocks()
  })

  const edit = (from: number, insert: string) => {
    const transaction = state.update({changes: {from, insert}})
    index.update(transaction)
    state = transaction.state
  }

  it("starts where a text is too long for the page", () => {
    const limit = MarkdownBlockIndex.backgroundThreshold
    expect(get(EditorState.create({doc: "a".repeat(limit)}).doc)).toBeDefined()
    expect(get(EditorState.create({doc: "a".repeat(limit + 1)}).doc)).toBeUndefined()
  })

  it("sends the text once, then only the edits, and drops what is outdated", async () => {
    expect(get()).toBeUndefined()
    // The request leaves after 80 ms and is answered at 90, so the edit at 85 makes that answer
    // outdated. It schedules the next request for 170, whose answer comes at 180.
    await vi.advanceTimersByTimeAsync(85)
    edit(0, "## New\n\n")
    expect(get()).toBeUndefined()
    await vi.advanceTimersByTimeAsync(10)
    expect(onChange).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(100)
    expect(onChange).toHaveBeenCalledTimes(1)
    // The change replaces 0 characters by the lines of `## New\n\n`, then keeps the whole old
    // text.
    expect(LocalWorker.requests).toEqual([
      {id: 1, options, text: long},
      {id: 2, options, changes: [[0, "## New", "", ""], long.length]},
    ])
    expect(get()).toBe(index.current)
    expect(get()?.blocks).toEqual(computeMarkdownIndex(state.doc.toString(), options).blocks)
  })

  it("sends a very long text in parts", async () => {
    // 2,400,014 characters make six parts of 400,000 and a last request with the remaining 14.
    // Both headings come out only if the worker joins them.
    state = EditorState.create({doc: `# Title\n\n${"text\n\n".repeat(400_000)}# End`})
    get()
    await vi.advanceTimersByTimeAsync(500)
    expect(LocalWorker.requests.length).toBeGreaterThan(3)
    expect(get()?.blocks.map(({heading}) => heading)).toEqual(["Title", "End"])
  })

  it("gives back the worker's memory while nobody sees the text", async () => {
    get()
    await vi.advanceTimersByTimeAsync(60_000)
    edit(0, "a ")
    get()
    await vi.advanceTimersByTimeAsync(1000)
    isSeen.mockReturnValue(false)
    await vi.advanceTimersByTimeAsync(60_000)
    // The worker was stopped and its keeping timer not set again. The last result stays in the
    // cache, so `get` still answers.
    expect(vi.getTimerCount()).toBe(0)
    expect(get()).toBeDefined()
    edit(0, "# ")
    get()
    await vi.advanceTimersByTimeAsync(1000)
    // The new worker holds no document, so the third request carries the full text again instead
    // of the edit.
    expect(LocalWorker.requests.map(request => "text" in request)).toEqual([true, false, true])
    expect(get()?.blocks).toEqual(computeMarkdownIndex(state.doc.toString(), options).blocks)
  })

  it("shows source after a failure, and says so once", async () => {
    LocalWorker.failing = true
    get()
    await vi.advanceTimersByTimeAsync(100)
    expect(onError.mock.calls).toEqual([[new Error("out of memory")]])
    expect(onChange).toHaveBeenCalledTimes(1)
    edit(0, "x")
    // A failure is final for long texts: they get the empty index without another worker. Short
    // ones are still indexed at once.
    expect(get()?.blocks).toEqual([])
    expect(get(EditorState.create({doc: "# A"}).doc)?.blocks).toHaveLength(1)
  })
})
