import {mkdtemp, readdir, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {eventually} from "../../testing/eventually"
import {StateFile} from "../state-file"
import {DocumentService} from "./service"
import {WriteCoordinator} from "./write-coordinator"

const window = 1

let folder: string
const at = (name: string) => join(folder, name)
/** Those that are whole. */
const copies = async () => (await readdir(folder)).filter(name => /^\.[^.].*\.tmp$/.test(name))

/** A run of the host, which has what the last one left. */
async function startHost() {
  const service = new DocumentService(new WriteCoordinator())
  const drafts = service.keepDrafts(new StateFile(at("unsaved.json")))
  await drafts.restore()
  return {service, drafts}
}

async function type(service: DocumentService, name: string) {
  const {documentId, revision, pathEpoch, leaseEpoch} = await service.open(at(name), window, {
    createOnSave: true,
  })
  const batches = [[{from: 0, to: 0, insert: "new "}]]
  service.patch(
    {documentId, pathEpoch, leaseEpoch, baseRevision: revision, operationId: `${name} ${revision}`, batches},
    window,
  )
  return documentId
}

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-drafts-"))
})
afterEach(() => rm(folder, {recursive: true, force: true}))

it("gives the next run what stayed unsaved, whatever became of the files", async () => {
  const {service} = await startHost()
  for (const name of ["same.md", "changed.md", "deleted.md", "saved.md", "empty.md"])
    await writeFile(at(name), name === "empty.md" ? "" : "text")
  const names = ["same.md", "changed.md", "deleted.md", "saved.md", "empty.md", "not there yet.md"]
  for (const name of names) await type(service, name)
  await eventually(async () => expect(await copies()).toHaveLength(names.length))

  await writeFile(at("changed.md"), "other")
  await rm(at("deleted.md"))
  await writeFile(at("saved.md"), "new text")
  const listed = JSON.parse(await readFile(at("unsaved.json"), "utf8"))
  await writeFile(at("damaged"), '{"path": 5')
  const strange = [
    5,
    {path: at("damaged"), document: at("a.md")},
    {path: at("gone/a.tmp"), document: at("gone/a.md")},
  ]
  await writeFile(at("unsaved.json"), JSON.stringify([...strange, ...listed]))
  const next = await startHost()
  const open = (name: string) => next.service.open(at(name), window, {createOnSave: true})
  const isUnsaved = {revision: 1, persistedRevision: 0}
  expect(await open("same.md")).toMatchObject({content: "new text", resourceState: "present", ...isUnsaved})
  expect(await open("deleted.md")).toMatchObject({
    content: "new text",
    resourceState: "missing",
    ...isUnsaved,
  })
  expect(await open("saved.md")).toMatchObject({content: "new text", persistedRevision: 1})
  expect(await open("empty.md")).toMatchObject({content: "new ", resourceState: "present", ...isUnsaved})
  expect(await open("not there yet.md")).toMatchObject({content: "new ", pendingCreation: true, ...isUnsaved})
  const changed = await open("changed.md")
  expect(changed).toMatchObject({content: "new text", resourceState: "conflict", ...isUnsaved})
  expect(next.service.versions(changed.documentId, window)).toEqual({disk: "other", current: "new text"})
})

it("keeps at once what was just typed when the host may be ended", async () => {
  vi.useFakeTimers({toFake: ["setTimeout"]})
  const {service, drafts} = await startHost()
  await type(service, "a.md")
  vi.useRealTimers() // so that nobody looks by and by
  drafts.keepAll()
  await eventually(async () => expect(await copies()).toHaveLength(1))
})

it("keeps the text of a file that was deleted, until it is back", async () => {
  const {service, drafts} = await startHost()
  await writeFile(at("a.md"), "text")
  await service.open(at("a.md"), window)
  await rm(at("a.md"))
  await service.refresh(at("a.md"))
  await eventually(async () => expect(await copies()).toHaveLength(1))
  const next = await startHost()
  expect(await next.service.open(at("a.md"), window)).toMatchObject({
    content: "text",
    resourceState: "missing",
  })

  await writeFile(at("a.md"), "text")
  await service.refresh(at("a.md"))
  await drafts.forgetOutdated()
  expect(await copies()).toEqual([])
})

it("forgets what was saved or given up, also when the user writes on", async () => {
  const {service, drafts} = await startHost()
  const [saved, givenUp] = [await type(service, "saved.md"), await type(service, "given up.md")]
  await eventually(async () => expect(await copies()).toHaveLength(2))
  await service.save(saved, window)
  await type(service, "saved.md")
  await service.release(givenUp, window, {discard: true})
  await drafts.forgetOutdated()
  expect(await copies()).toEqual([])
})
