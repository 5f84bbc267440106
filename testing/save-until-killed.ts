import {join} from "node:path"
import {DocumentService, setTransactionJournal, TransactionJournal, WriteCoordinator} from "../host/documents"

/**
 * A host that does nothing but save, for tests that kill it. Each text begins and ends with its number, and
 * each finished save is printed with it.
 * node saveUntilKilled.js FOLDER FIRST_NUMBER
 */
const [folder, first] = process.argv.slice(2) as [string, string]
const windowId = 1

const journal = new TransactionJournal(join(folder, "journal.json"))
await journal.initialize()
setTransactionJournal(journal)
const service = new DocumentService(new WriteCoordinator())

async function save(name: string, number: number) {
  const state = await service.open(join(folder, "notes", name), windowId, {createOnSave: true})
  const {documentId, revision: baseRevision, pathEpoch, leaseEpoch} = state
  const content = `${number} ${"text ".repeat(1000 + (number % 7) * 5000)}${number}`
  service.edit({documentId, operationId: `${number}`, baseRevision, pathEpoch, leaseEpoch, content}, windowId)
  const {status} = await service.save(documentId, windowId)
  // Unchanged: the text had been written when the last run was killed.
  if (status !== "saved" && status !== "unchanged") throw new Error(status)
  await service.release(documentId, windowId)
  console.log(`${name} ${number}`)
}

async function saveAgainAndAgain(name: string) {
  for (let number = Number(first); ; number++) {
    await save(name, number)
    if (number % 5 === 0) await save(`${name} ${number}`, number)
  }
}

await Promise.all(["a.md", "b.md", "c.md", "d.md"].map(saveAgainAndAgain))
