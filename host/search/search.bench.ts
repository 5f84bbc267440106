/*
 * Times the search service against the bare ripgrep program on the same generated notes, and
 * reports how many times longer the service takes to its first result and to its end. Both
 * searches answer with the same three numbers, so their hits can be compared and their medians
 * divided. The host is built first, since the service loads its worker from the build output. The
 * notes are deleted at the end, even when a round throws.
 */
import {spawn} from "node:child_process"
import {mkdir, mkdtemp, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {performance} from "node:perf_hooks"
import {rgPath} from "@vscode/ripgrep"
import {buildStale, outputFolder} from "../../scripts/build.mjs"
import {report} from "../../testing/bench"
import {createSearchService} from "./search-service"

/**
 * 20,000 notes fill 200 subfolders, and 2,500 of them hold the word four times: 10,000 hits a
 * search. Notes are written by the hundred, so a number that is no multiple of 100 would leave
 * more files than the report names.
 */
const FILES = 20_000
const ROUNDS = 9

const words = "the quick brown fox jumps over a lazy dog while notes and ideas grow into long texts".split(
  " ",
)

/** Every eighth note is about the word and holds it in four lines; every fifth is not plain ASCII. */
async function makeNotes(folder: string) {
  // The same seed gives the same line, so each run searches equal texts. "needle" is not among the
  // words, so only the lines put in below can match.
  const line = (seed: number) =>
    Array.from({length: 12}, (_, index) => words[(seed * 7 + index * index) % words.length]).join(" ")
  for (let start = 0; start < FILES; start += 100) {
    const subfolder = join(folder, `folder ${start / 100}`)
    await mkdir(subfolder)
    await Promise.all(
      Array.from({length: 100}, (_, index) => {
        const lines = Array.from({length: 30}, (_, row) => line(start + index + row))
        if ((start + index) % 8 === 0)
          for (let row = 0; row < 4; row++) lines.splice(row * 7, 0, "here is a needle in it")
        if (index % 5 === 0) lines.unshift("# 笔记")
        return writeFile(join(subfolder, `note ${index}.md`), lines.join("\n"))
      }),
    )
  }
}

interface Times {
  first: number
  whole: number
  hits: number
}

/** The search program alone, its output read as it comes. */
function searchBare(folder: string): Promise<Times> {
  return new Promise(resolve => {
    const startedAt = performance.now()
    let first = 0
    let hits = 0
    const child = spawn(rgPath, ["--ignore-case", "--fixed-strings", "needle", "."], {cwd: folder})
    child.stdout.on("data", (chunk: Buffer) => {
      first ||= performance.now() - startedAt
      // Each hit is one printed line. Counting the newline bytes stays right when a chunk ends in
      // the middle of a line.
      for (let at = chunk.indexOf("\n"); at >= 0; at = chunk.indexOf("\n", at + 1)) hits++
    })
    // "close" comes after the output has ended, so no hit is missed; "exit" could come earlier.
    child.on("close", () => resolve({first, whole: performance.now() - startedAt, hits}))
  })
}

/**
 * Sorts a copy. Of nine values it takes index 4, the middle one.
 */
const median = (values: number[]) => values.toSorted((one, other) => one - other)[values.length >> 1]!

await buildStale(["host"])
const folder = await mkdtemp(join(tmpdir(), "folivant-bench-"))
const service = createSearchService({
  workerPath: join(outputFolder, "host/search.worker.js"),
  rgPath,
  snapshots: () => [],
})

function searchOurs(round: number): Promise<Times> {
  return new Promise(resolve => {
    const startedAt = performance.now()
    let first = 0
    let hits = 0
    service.start(`${round}`, "text", {root: folder, pattern: "needle"}, 1, event => {
      first ||= performance.now() - startedAt
      if (event.type === "results") hits += event.matches.length
      if (event.type === "complete") resolve({first, whole: performance.now() - startedAt, hits})
    })
  })
}

try {
  await makeNotes(folder)
  const ours: Times[] = []
  const bare: Times[] = []
  // Rounds -2 and -1 warm up: their hits are checked, their times dropped.
  for (let round = -2; round < ROUNDS; round++) {
    // The second search starts only when the first has ended, so they don't slow each other.
    const [alone, mine] = [await searchBare(folder), await searchOurs(round)]
    if (mine.hits !== alone.hits) throw new Error(`${mine.hits} hits instead of ${alone.hits}`)
    if (round < 0) continue
    bare.push(alone)
    ours.push(mine)
  }
  for (const [part, limit] of [
    ["first", 2],
    ["whole", 1.5],
  ] as const) {
    const [mine, alone] = [ours, bare].map(times => median(times.map(time => time[part])))
    const name = `Search of ${FILES} files, ${ours[0]!.hits} hits, ${part === "first" ? "first result" : "whole"}`
    report(
      name,
      mine! / alone!,
      limit,
      `${mine!.toFixed(0)} ms, search program alone ${alone!.toFixed(0)} ms`,
    )
  }
} finally {
  // The service ends before the folder that it searched is removed.
  await service.dispose()
  await rm(folder, {recursive: true})
}
