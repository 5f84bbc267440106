/*
 * Exercises the search service end to end: a real worker, built once with Vite, searches a fresh
 * temporary folder in each test. Helpers write files, supply unsaved documents through a shared
 * variable, and gather a session's events until "complete". The text cases check matching, scope,
 * positions, unsaved texts, limits and failures. The session cases use slow or stalled listeners
 * to show acknowledgement, cancellation, the limits on concurrent searches, the timeout and
 * disposal.
 */
import {mkdir, mkdtemp, rm, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {dirname, join} from "node:path"
import {rgPath} from "@vscode/ripgrep"
import {build} from "vite"
import {afterAll, afterEach, beforeAll, beforeEach, describe, expect, it} from "vitest"
import {toFilePath} from "../../packages/core"
import type {
  SearchEvent,
  SearchKind,
  SearchMatch,
  SearchRequest,
  SearchSummary,
  TextMatch,
} from "../../packages/core/channels/search"
import {nodeBuild} from "../../scripts/build.mjs"
import {eventually} from "../../testing/eventually"
import {createSearchService, type SearchService, type UnsavedText} from "./search-service"

let output: string
let folder: string
let service: SearchService
let unsaved: UnsavedText[]

const open = (options: {timeoutMs?: number; rgPath?: string} = {}) =>
  createSearchService({
    workerPath: join(output, "search.worker.js"),
    rgPath,
    // Reads the variable when a search asks for it, so a test may assign new texts after the
    // service was opened.
    snapshots: () => unsaved,
    ...options,
  })

// The worker thread is loaded from a JavaScript file, hence the build; all tests share it, and it
// has a minute to finish.
beforeAll(async () => {
  output = await mkdtemp(join(tmpdir(), "folivant-worker-"))
  await build(nodeBuild({"search.worker": join(import.meta.dirname, "search.worker.ts")}, output))
}, 60_000)
afterAll(() => rm(output, {recursive: true}))

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-search-test-"))
  unsaved = []
  service = open()
})
afterEach(async () => {
  // The service goes first, so that no search still runs in the folder when it is removed. It may
  // be one that the test opened itself.
  await service.dispose()
  await rm(folder, {recursive: true})
})

async function write(files: Record<string, string | Uint8Array>) {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), {recursive: true})
    await writeFile(join(folder, name), content)
  }
}

/**
 * The id repeats the name, so an expected match can be written down from the file name alone.
 */
const unsavedText = (name: string, content: string): UnsavedText => ({
  path: join(folder, name),
  documentId: name,
  revision: 2,
  content,
})

/** Waits for a state, also on a machine that is busy with other tests. */

let sessions = 0

/** Searches to the end. */
function search(kind: SearchKind, query: Partial<SearchRequest>) {
  return new Promise<{matches: SearchMatch[]; warnings: string[]; summary: SearchSummary}>(resolve => {
    const matches: SearchMatch[] = []
    const warnings: string[] = []
    // A counter gives unused ids, since the service refuses one that is still running. The
    // listener returns nothing, so events are acknowledged without delay.
    service.start(`${++sessions}`, kind, {root: folder, pattern: "", ...query}, 1, event => {
      if (event.type === "results") matches.push(...event.matches)
      else if (event.type === "warning") warnings.push(event.message)
      else resolve({matches, warnings, summary: event.summary})
    })
  })
}

const textMatches = async (query: Partial<SearchRequest>) =>
  (await search("text", query)).matches as TextMatch[]

/** "file:line text" of each match, sorted. */
async function found(pattern: string, query: Partial<SearchRequest> = {}) {
  // Files may be reported in varying order, hence the sorting; lines count from 0 in a range and
  // from 1 in the result.
  const matches = await textMatches({pattern, ...query})
  return matches
    .map(
      ({relativePath, range, preview, previewStart, previewEnd}) =>
        `${relativePath}:${range.start.line + 1} ${preview.slice(previewStart, previewEnd)}`,
    )
    .sort()
}

describe("text", () => {
  it("finds words as they are asked for", async () => {
    // The second file holds a leading dash, a bracket and a dot, which must be plain characters
    // unless regex is set. As a regex, "no.e\b" takes "Note" and "no.e" but not "notebook", where
    // a letter follows.
    await write({"a.md": "Note one\nnotebook\n", "sub/b.md": "a -note (x)\nno.e\n"})
    // Gives the differing literal options of the rows below one common type.
    const query = (options: Partial<SearchRequest>) => options
    for (const [pattern, options, expected] of [
      ["note", {}, ["a.md:1 Note", "a.md:2 note", "sub/b.md:1 note"]],
      ["note", {caseSensitive: true}, ["a.md:2 note", "sub/b.md:1 note"]],
      ["note", {wholeWord: true}, ["a.md:1 Note", "sub/b.md:1 note"]],
      ["-note (x", {}, ["sub/b.md:1 -note (x"]],
      ["no.e", {}, ["sub/b.md:2 no.e"]],
      ["no.e\\b", {regex: true}, ["a.md:1 Note", "sub/b.md:1 note", "sub/b.md:2 no.e"]],
      ["(?<=-)note", {regex: true}, ["sub/b.md:1 note"]],
      ["absent", {}, []],
    ] as const)
      expect(await found(pattern, query(options)), pattern).toEqual(expected)
  })

  it("looks only where it should", async () => {
    // Covers an ignored folder, a hidden one, a name that looks like a program option, and a file
    // whose zero byte marks it as binary.
    await write({
      "a.md": "x",
      "a.txt": "x",
      "notes/b.md": "x",
      "notes/deep/c.md": "x",
      "drafts/d.md": "x",
      "-odd.md": "x",
      ".folivant/state.md": "x",
      ".gitignore": "drafts/\n",
      "image.md": "x\0x",
    })
    // A link back to the folder itself: following it would report the same files again under
    // "loop/".
    await symlink(folder, join(folder, "loop"))
    const all = ["-odd.md:1 x", "a.md:1 x", "a.txt:1 x", "notes/b.md:1 x", "notes/deep/c.md:1 x"]
    expect(await found("x")).toEqual(all)
    // Turning ignore files off brings back the drafts, but neither the hidden folder nor the
    // binary file.
    expect(await found("x", {useIgnoreFiles: false})).toEqual([...all, "drafts/d.md:1 x"].sort())
    expect(await found("x", {includes: ["notes"]})).toEqual(["notes/b.md:1 x", "notes/deep/c.md:1 x"])
    expect(await found("x", {includes: ["*.{txt,text}", "notes/*.md"]})).toEqual([
      "a.txt:1 x",
      "notes/b.md:1 x",
    ])
    expect(await found("x", {excludes: ["notes", "-odd.md"]})).toEqual(["a.md:1 x", "a.txt:1 x"])

    // The first name stores its accents as separate combining characters, while the patterns below
    // use the composed letters; both must meet.
    const names = ["Re\u0301sume\u0301s/a.md", "[old] notes/b.md", "o/c.md"]
    await write(Object.fromEntries(names.map(name => [name, "y"])))
    const [accented, bracketed, plain] = names.map(name => `${name}:1 y`)
    expect(await found("y", {includes: ["R\u00e9sum\u00e9s"]})).toEqual([accented])
    expect(await found("y", {includes: ["[old] notes/**"]})).toEqual([bracketed])
    // Here the brackets are a character class that matches the folder "o", whereas "[old] notes"
    // above is found as a literal name.
    expect(await found("y", {includes: ["[op]"]})).toEqual([plain])
    expect(await found("y", {excludes: ["[old] notes", "R\u00e9sum\u00e9s"]})).toEqual([plain])
  })

  it("counts in UTF-16 units, in the text as it is and as editors hold it", async () => {
    // In the second text the first "needle" starts at 9: two characters, two for the line ending,
    // four for the two surrogate pairs and a space. With normalized endings it starts at 8, and
    // within its line at 5.
    const texts = {
      "plain.md": "one\ntwo needle needle\n",
      "crlf.md": "一二\r\n𝒳𝒴 needle\r\nx\r\nneedle",
      "mark.md": "\uFEFFneedle 中\r\nneedle",
    }
    await write(texts)
    const matches = await textMatches({pattern: "needle"})
    expect(matches).toHaveLength(6)
    for (const {relativePath, offsets, range, diskVersion} of matches) {
      const text = texts[relativePath as keyof typeof texts]
      const normalized = text.replaceAll("\r\n", "\n").replace("\uFEFF", "")
      expect(text.slice(offsets.start, offsets.end)).toBe("needle")
      expect(normalized.slice(offsets.normalizedStart, offsets.normalizedEnd)).toBe("needle")
      // Columns leave out the byte order mark, though the raw offsets count it. A carriage return
      // left at the end of a line shifts no column.
      const line = text.replace("\uFEFF", "").split("\n")[range.start.line]!
      expect(line.slice(range.start.character, range.end.character)).toBe("needle")
      // The size is in bytes, unlike the offsets, so it differs from the text's length once other
      // than ASCII characters occur.
      expect(diskVersion).toEqual({size: Buffer.byteLength(text), mtimeMs: expect.any(Number)})
    }
  })

  it.each([
    {pattern: "one\ntwo"},
    {pattern: "one\\n[^\\n ]+", regex: true},
    {pattern: "one\\r\\ntwo", regex: true},
    {pattern: "(?<!x\\n)one\\s+two", regex: true},
  ])("finds what spans lines, whatever their endings: %j", async query => {
    await write({"a.md": "one\r\ntwo three\r\n"})
    const [match] = await textMatches(query)
    // Three characters, a two-character ending and three more make 8 in the raw text and 7 once
    // the ending is normalized. The preview stops at the end of the first line.
    expect(match).toMatchObject({
      preview: "one",
      range: {start: {line: 0, character: 0}, end: {line: 1, character: 3}},
      offsets: {start: 0, end: 8, normalizedStart: 0, normalizedEnd: 7},
    })
  })

  it("cuts long lines around the match", async () => {
    await write({"a.md": `${"😀".repeat(5000)}needle${"y".repeat(5000)}`})
    const [match] = await textMatches({pattern: "needle"})
    expect(match!.preview.length).toBeLessThanOrEqual(240)
    expect(match!.preview.slice(match!.previewStart, match!.previewEnd)).toBe("needle")
    // The emoji are surrogate pairs, so a cut at an arbitrary unit could begin the preview with
    // the second half of one.
    expect(match!.preview).not.toMatch(/^[\uDC00-\uDFFF]/)
  })

  it("takes unsaved texts in place of the files", async () => {
    // The drafts folder is ignored, which must hold for the unsaved text of its file as well.
    await write({"a.md": "old word", "b.md": "old word", "drafts/c.md": "old word", ".gitignore": "drafts/"})
    unsaved = [
      unsavedText("a.md", "𝒳\r\nnew word"),
      unsavedText("drafts/c.md", "new word"),
      unsavedText("not/yet/there.md", "new word"),
      {...unsavedText("a.md", "new word"), path: join(dirname(folder), "outside.md")},
    ]
    // The disk still has "old word" in a.md, but its unsaved text takes that place.
    expect(await found("old")).toEqual(["b.md:1 old"])
    // A document without a file is found too; the ignored one and the one outside the folder are
    // not.
    expect(await found("new")).toEqual(["a.md:2 new", "not/yet/there.md:1 new"])
    // Exclusions apply to a path that does not exist on disk yet.
    expect(await found("new", {excludes: ["not"]})).toEqual(["a.md:2 new"])
    // The first character takes two units and the line ending two, so "new" starts at 4, or at 3
    // with the ending normalized.
    expect(await textMatches({pattern: "new", includes: ["a.md"]})).toMatchObject([
      {
        path: toFilePath(join(folder, "a.md")),
        source: "document",
        documentId: "a.md",
        revision: 2,
        offsets: {start: 4, end: 7, normalizedStart: 3, normalizedEnd: 6},
      },
    ])
  })

  it("sends long unsaved texts whole, and says which are too long", async () => {
    // The text has 100,006 units and travels in four pieces. Its offset must come out in units,
    // although each of these characters takes three bytes in UTF-8.
    unsaved = [unsavedText("a.md", `${"中".repeat(100_000)}needle`)]
    expect((await textMatches({pattern: "needle"}))[0]?.offsets.start).toBe(100_000)
    // With a limit of 1000 the same text is not sent at all, and a warning names the file instead.
    const {matches, warnings} = await search("text", {pattern: "needle", maxFileSize: 1000})
    expect([matches, warnings]).toEqual([[], [expect.stringContaining("a.md")]])
  })

  it("stops at the limit", async () => {
    // There are 200 matches in all, so a limit of 120 is passed within the second file searched.
    await write({"a.md": "x\n".repeat(100), "b.md": "x\n".repeat(100)})
    const {matches, summary} = await search("text", {pattern: "x", maxResults: 120})
    expect(matches).toHaveLength(120)
    expect(summary).toMatchObject({status: "completed", limitHit: true, resultCount: 120})
    // Exactly as many matches as allowed is not a hit limit; there would have to be one more.
    expect((await search("text", {pattern: "x", maxResults: 200})).summary.limitHit).toBe(false)
  })

  it("tells what is wrong", async () => {
    expect((await search("text", {pattern: "(", regex: true})).summary).toMatchObject({
      status: "failed",
      message: expect.stringMatching(/^Invalid regular expression: /),
    })
    expect((await search("text", {pattern: "x", root: join(folder, "none")})).summary).toMatchObject({
      status: "failed",
      message: expect.stringContaining("ENOENT"),
    })
    // The program's path is fixed when a service is created, so this case needs another one; the
    // clean-up then disposes of that.
    await service.dispose()
    service = open({rgPath: join(folder, "no-such-program")})
    expect((await search("text", {pattern: "x"})).summary).toMatchObject({status: "failed"})
  })
})

it("finds files by their names, the best first", async () => {
  await write({"a/plan b.md": "", "Plan.md": "", "airplane.png": "", "plan/x.md": "", "Cafe\u0301.md": ""})
  // Unsaved texts are sent for text searches alone, so this name must be missing from the results
  // below.
  unsaved = [unsavedText("plan c.md", "")]
  const names = async (pattern: string, query: Partial<SearchRequest> = {}) =>
    (await search("files", {pattern, ...query})).matches.map(({relativePath}) => relativePath)
  // A folder called "plan" does not make its files match; the pattern with a slash below reaches
  // them.
  expect(await names("plan")).toEqual(["Plan.md", "a/plan b.md", "airplane.png"])
  expect(await names("plan/")).toEqual(["plan/x.md"])
  expect(await names("*.png")).toEqual(["airplane.png"])
  expect(await names("caf\u00e9"), "an accent that the disk stores by itself").toEqual(["Cafe\u0301.md"])
  expect(await names("", {maxResults: 2})).toHaveLength(2)
})

describe("sessions", () => {
  const listen = (listener: (event: SearchEvent) => Promise<void> | void) => {
    const id = `${++sessions}`
    service.start(id, "text", {root: folder, pattern: "x"}, 1, listener)
    return id
  }
  /** Never done with an event. */
  const stuck = () => new Promise<void>(() => {})

  it("ends once when it is cancelled, by its own window only", async () => {
    await write({"a.md": "x"})
    const events: SearchEvent[] = []
    // The first event is left unacknowledged, so the session stays open until it is cancelled.
    const id = listen(event => {
      events.push(event)
      return stuck()
    })
    await eventually(() => expect(events).toHaveLength(1))
    service.cancel(id, 2)
    // The second call finds the session already cancelled or gone, so just one "complete" may
    // arrive.
    service.cancel(id, 1)
    service.cancel(id, 1)
    await eventually(() => expect(events).toHaveLength(2))
    expect(events[1]).toMatchObject({type: "complete", summary: {status: "cancelled", resultCount: 1}})
  })

  it("waits for the window before it sends more", async () => {
    await write({"a.md": "x\n".repeat(3000)})
    let isBusy = false
    const sizes: number[] = []
    await new Promise<void>(resolve =>
      listen(async event => {
        // Fails if an event arrives while the previous one is still being handled.
        expect(isBusy).toBe(false)
        if (event.type !== "results") return resolve()
        isBusy = true
        sizes.push(event.matches.length)
        await new Promise(done => setTimeout(done, 5))
        isBusy = false
      }),
    )
    // 3000 matches in one file arrive as three full batches, none sent before the last was done.
    expect(sizes).toEqual([1000, 1000, 1000])
  })

  it("allows four for a window and sixteen in all", async () => {
    await write({"a.md": "x"})
    const start = (window: number) =>
      service.start(`${++sessions}`, "text", {root: folder, pattern: "x"}, window, stuck)
    // Four searches for each of four windows reach both limits at once: window 1 is then refused
    // for its own count, window 5 for the total.
    for (const window of [1, 2, 3, 4]) for (let count = 0; count < 4; count++) start(window)
    expect(() => start(1)).toThrow("Too many concurrent searches")
    expect(() => start(5)).toThrow("Too many concurrent searches")
    // Cancelling does not free the places at once; they open when the worker reports the end, so
    // the next start is retried.
    service.cancelContext(1)
    await eventually(() => start(5))
  })

  it("gives up after its time", async () => {
    await write({"a.md": "x"})
    await service.dispose()
    service = open({timeoutMs: 300})
    const summaries: SearchSummary[] = []
    listen(event => {
      // An unacknowledged result keeps the search from completing before its time is up.
      if (event.type !== "complete") return stuck()
      summaries.push(event.summary)
    })
    await eventually(() => expect(summaries).toHaveLength(1))
    // The elapsed time is the configured limit itself, not a measurement, so it can be compared
    // exactly.
    expect(summaries[0]).toMatchObject({status: "failed", message: "Search timed out", elapsedMs: 300})
  })

  it("ends all searches and the worker when it is disposed", async () => {
    await write({"a.md": "x"})
    const events: SearchEvent[] = []
    listen(event => {
      events.push(event)
      return stuck()
    })
    await service.dispose()
    // Disposal has to report an ending even to a listener that is still stuck on an earlier event.
    expect(events.at(-1)).toMatchObject({type: "complete", summary: {status: "cancelled"}})
    expect(() => listen(stuck)).toThrow("Search service is disposed")
  })
})
