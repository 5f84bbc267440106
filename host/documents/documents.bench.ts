/*
 * Measures two costs of the document service: a safe save of a text of about 1 MB, compared with
 * the bare file calls, and the slowest single edit in texts of 10 MB. Both type through `typeAt`,
 * which relies on one revision counter that must keep step with the document being edited.
 */
import {mkdtemp, open, readFile, rename, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {performance} from "node:perf_hooks"
import {compare, report} from "../../testing/bench"
import {DocumentService, setTransactionJournal, WriteCoordinator} from "."
import {TransactionJournal} from "./journal"

const folder = await mkdtemp(join(tmpdir(), "folivant-bench-"))
const journal = new TransactionJournal(join(folder, "journal.json"))
await journal.initialize()
setTransactionJournal(journal)
const service = new DocumentService(new WriteCoordinator())

async function openDocument(name: string, text: string) {
  await writeFile(join(folder, name), text)
  return service.open(join(folder, name), 1)
}

/**
 * Each edit names the revision it builds on, and the service raises its own by one per change. The
 * number also serves as operation ID, so it must not repeat within a document.
 */
let revision = 0
function typeAt(documentId: string, position: number) {
  const batches = [[{from: position, to: position, insert: "x"}]]
  const request = {
    documentId,
    operationId: `${revision}`,
    baseRevision: revision,
    pathEpoch: 0,
    leaseEpoch: 1,
  }
  service.patch({...request, batches}, 1)
  revision++
}

const megabyte = "A line of a note with äöü and 中文.\n".repeat(25_000)
const document = await openDocument("a.md", megabyte)
const bytes = Buffer.from(megabyte)
await writeFile(join(folder, "bare.md"), bytes)
await compare({
  name: "Safe save of 1 MB, against the calls alone: write, flush, compare the old file, rename, flush folder",
  async ours() {
    // Without a new edit the text would equal the file, and there would be nothing to save.
    typeAt(document.documentId, 0)
    const {status} = await service.save(document.documentId, 1)
    if (status !== "saved") throw new Error(status)
  },
  async bare() {
    const file = await open(join(folder, "bare.tmp"), "w")
    await file.writeFile(bytes)
    await file.sync()
    await file.close()
    if (!(await readFile(join(folder, "bare.md"))).equals(bytes)) throw new Error("changed")
    await rename(join(folder, "bare.tmp"), join(folder, "bare.md"))
    const directory = await open(folder, "r")
    await directory.sync()
    await directory.close()
  },
  limit: 1.5,
  rounds: 40,
})

for (const [language, line] of [
  ["Latin", "A line of plain text in a very long document.\n"],
  ["Chinese", "长文档中的一行文字，长文档中的一行文字。\n"],
] as const) {
  // The newly opened document counts from 0 again.
  revision = 0
  // Sized in bytes, not characters: the Chinese line has 21 units but 61 bytes, so it is repeated
  // 171,898 times.
  const text = line.repeat(Math.ceil((10 * 1024 ** 2) / Buffer.byteLength(line)))
  const {documentId} = await openDocument(`${language}.md`, text)
  // Only there when Node exposes it; clears the garbage of the set-up before the timing starts.
  globalThis.gc?.()
  let slowest = 0
  for (let count = 0; count < 1000; count++) {
    const start = performance.now()
    const usage = process.cpuUsage()
    // Steps of 7 in 1000 visit each thousandth of the text once, in the order 0, 7, 14 and, at
    // count 143, 1. Edits are thus spread over the whole text.
    typeAt(documentId, Math.floor((text.length * ((count * 7) % 1000)) / 1000))
    const {user, system} = process.cpuUsage(usage)
    // Neither can be less than the event loop was busy; other programs only lengthen the first.
    slowest = Math.max(slowest, Math.min(performance.now() - start, (user + system) / 1000))
    // Lets waiting callbacks run between the edits, outside the measured time.
    await new Promise(resolve => setImmediate(resolve))
  }
  const name = `Slowest of 1,000 edits of 10 MB (${language}), against 10 ms`
  // As a share of 10 ms: 12 ms gives 1.2, against the limit 1.
  report(name, slowest / 10, 1, `${slowest.toFixed(1)} ms`)
}
await rm(folder, {recursive: true})
