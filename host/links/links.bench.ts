/*
 * Measures how fast WorkspaceLinks answers in a temporary folder of 5000 notes with ten links
 * each. First a cold start is compared with merely reading and parsing the same files; then one
 * note is changed again and again, and the time until its new link shows up is taken.
 */
import {mkdir, mkdtemp, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {performance} from "node:perf_hooks"
import {wikiMarkdownParser} from "../../editor/markdown/wiki/parser"
import {compare, median, report} from "../../testing/bench"
import {WorkspaceLinks} from "./reader/workspace-links"

const notes = 5000
const linksInNote = 10

const nameOf = (number: number) => `folder ${number % 50}/note ${number}.md`

const noteText = (number: number) =>
  Array.from({length: linksInNote}, (_, link) => {
    // The remainder keeps targets among the existing notes: links 0 and 1 of note 1 lead to notes
    // 7 and 138. The angle brackets are needed because the paths contain spaces.
    const target = (number * 7 + link * 131) % notes
    const written = link % 2 ? `[[note ${target}#Part]]` : `[x](<../${nameOf(target)}>)`
    return `## Part ${link}\n\nSome *words* before ${written} and **some** after it.\n`
  }).join("\n")

const root = await mkdtemp(join(tmpdir(), "folivant-links-bench-"))
try {
  for (let number = 0; number < 50; number++) await mkdir(join(root, `folder ${number}`))
  const paths = Array.from({length: notes}, (_, number) => nameOf(number))
  await Promise.all(paths.map((path, number) => writeFile(join(root, path), noteText(number))))

  await compare({
    name: `the links of ${notes} notes, against reading and tokenizing them`,
    ours: () => new WorkspaceLinks(root, () => {}).linksOf(nameOf(1), []),
    async bare() {
      for (const text of await Promise.all(paths.map(path => readFile(join(root, path), "utf8"))))
        wikiMarkdownParser.parse(text, {})
    },
    limit: 3,
    rounds: 5,
  })

  // This first question reads the whole folder outside the timing, so the rounds below measure one
  // change.
  const links = new WorkspaceLinks(root, () => {})
  await links.linksOf(nameOf(1), [])
  const times: number[] = []
  for (let round = 0; round < 20; round++) {
    // Note 1 doesn't link to notes 100 to 119 by itself, so finding it there proves that the
    // change was read.
    await writeFile(join(root, nameOf(1)), `${noteText(1)}\n[[note ${round + 100}]]`)
    const start = performance.now()
    links.look([nameOf(1)])
    const {incoming} = await links.linksOf(nameOf(round + 100), [])
    times.push(performance.now() - start)
    if (!incoming.some(({path}) => path.endsWith(nameOf(1)))) throw new Error("The new link is missing")
  }
  // Dividing by 100 turns a median of 40 ms into 0.4, and 100 ms into 1.
  report(
    "all links right after one note has changed",
    median(times) / 100,
    1,
    `${median(times).toFixed(1)} ms`,
  )
} finally {
  await rm(root, {recursive: true})
}
